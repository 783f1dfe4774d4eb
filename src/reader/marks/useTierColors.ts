import { useEffect, useEffectEvent, useState } from 'react'
import type { CommandMessage } from '../../../engine/src/protocol'
import { loadReaderSettings, type ReaderSettingValues } from '../appearance/readerSettings'
import { wordwiseTierMask, wordwiseTiersForDensity } from '../appearance/wordwiseTiers'
import type { ReaderCommands } from '../host/bridge'
import type { ReaderBridgeCallbacks } from '../host/pageEvents'
import type { TierTable } from './tierTable'
import { tierTableFor } from './tierTableCache'
import { fetchWordGlosses } from './wordGlosses'

/** By frame, since a parked page keeps its table, and sending one takes longer than reusing the page. */
const tablesOnPage = new WeakMap<HTMLIFrameElement, TierTable>()
const startedFrames = new WeakSet<HTMLIFrameElement>()

/** Gives the table to a page that waits for its book, in the way in which `useTierColors` would. */
export async function sendTableAhead(frame: HTMLIFrameElement): Promise<void> {
  const { tierColoring, tierEnabled, tierSimpleFade: simple, theme } = await loadReaderSettings()
  if (!tierColoring || !tierEnabled.length) return
  const table = await tierTableFor(tierEnabled, simple)
  if (tablesOnPage.has(frame) || !frame.contentWindow) return
  const data = { words: table.words, theme, mask: wordwiseTierMask(tierEnabled), simple }
  frame.contentWindow.postMessage({ type: 'markTierColors', data } satisfies CommandMessage, '*')
  tablesOnPage.set(frame, table)
}

/**
 * Keeps the page's tier colours and word-wise glosses in step with the settings, and answers its
 * questions about words. `frame` changes whenever there is another page, a new or a parked one.
 */
export function useTierColors(
  commands: ReaderCommands,
  frame: HTMLIFrameElement | null,
  settings: ReaderSettingValues,
  { isReady, allowsGlosses }: { isReady: boolean; allowsGlosses: boolean },
): ReaderBridgeCallbacks {
  const { tierColoring, tierEnabled, tierSimpleFade: fade, theme } = settings
  const [reloads, setReloads] = useState(0)
  const mask = wordwiseTierMask(tierEnabled)

  const send = useEffectEvent((target: HTMLIFrameElement, table: TierTable) => {
    if (!table.words.length) return commands.clearTierColors()
    if (tablesOnPage.get(target) === table) return commands.setTierGate(mask, fade, theme)
    commands.markTierColors(table.words, theme, mask, fade)
    tablesOnPage.set(target, table)
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: a page that has loaded again needs the table again
  useEffect(() => {
    if (!frame) return
    const isOn = tierColoring && tierEnabled.length > 0
    commands.setTierIntent(isOn)
    if (!isOn) return commands.clearTierColors()
    let isCurrent = true
    tierTableFor(tierEnabled, fade).then(
      (table) => isCurrent && send(frame, table),
      (error) => {
        console.error('[TierColor] load index failed:', error)
        if (isCurrent) commands.setTierIntent(false)
      },
    )
    return () => {
      isCurrent = false
    }
  }, [commands, frame, reloads, tierColoring, tierEnabled, fade])

  const glossed = wordwiseTiersForDensity(settings.wordwiseDensity)
  const showsGlosses = allowsGlosses && settings.wordwiseGloss && tierColoring
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new page knows neither
  useEffect(() => {
    if (!isReady) return
    commands.setTierTheme(theme)
    commands.setWordwise(showsGlosses, showsGlosses ? mask & wordwiseTierMask(glossed) : 0, theme)
  }, [commands, frame, reloads, isReady, theme, showsGlosses, mask, settings.wordwiseDensity])

  return {
    onReaderReady() {
      if (!frame) return
      // At its first start the page has just been given all that the bridge held for it.
      if (startedFrames.has(frame)) {
        tablesOnPage.delete(frame)
        setReloads((count) => count + 1)
      }
      startedFrames.add(frame)
    },
    onTierUnknownTokens({ gen, tokens }) {
      const table = frame && tablesOnPage.get(frame)
      commands.sendTierVariants(gen, table?.variantsFor(tokens) ?? [])
    },
    async onGlossRequest({ gen, words }) {
      commands.sendWordGlosses(gen, await fetchWordGlosses(words))
    },
  }
}
