import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { ReaderCommands } from '../host/bridge'
import type { ReaderBridgeCallbacks } from '../host/pageEvents'
import type { ReaderSettingValues } from '../look/readerSettings'
import { wordwiseTierMask, wordwiseTiersForDensity } from '../look/wordwiseTiers'
import type { TierTable } from './tierTable'
import { fetchWordGlosses } from './wordGlosses'

/** The table built last, kept for the next book. */
let built: { key: string; table: TierTable } | undefined

/**
 * Keeps the page's tier colours and word-wise glosses in step with the settings, and answers its
 * questions about words. `frame` changes whenever there is a page that knows nothing yet.
 */
export function useTierColors(
  commands: ReaderCommands,
  frame: HTMLIFrameElement | null,
  settings: ReaderSettingValues,
  { isReady, allowsGlosses }: { isReady: boolean; allowsGlosses: boolean },
): ReaderBridgeCallbacks {
  const { tierColoring, tierEnabled, tierSimpleFade: fade, theme } = settings
  const [reloads, setReloads] = useState(0)
  const startedFrame = useRef<HTMLIFrameElement | null>(null)
  const sent = useRef<{ frame: HTMLIFrameElement | null; reloads: number; table: TierTable }>(null)
  const mask = wordwiseTierMask(tierEnabled)

  const send = useEffectEvent((table: TierTable) => {
    const last = sent.current
    if (!table.words.length) return commands.clearTierColors()
    if (last?.table === table && last.frame === frame && last.reloads === reloads) {
      return commands.setTierGate(mask, fade, theme)
    }
    commands.markTierColors(table.words, theme, mask, fade)
    sent.current = { frame, reloads, table }
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: a page that has loaded again needs the table again
  useEffect(() => {
    if (!frame) return
    const isOn = tierColoring && tierEnabled.length > 0
    commands.setTierIntent(isOn)
    if (!isOn) return commands.clearTierColors()
    let isCurrent = true
    tierTableFor(tierEnabled, fade).then(
      (table) => isCurrent && send(table),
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
      // At its first start the page has just been given all that the bridge held for it.
      // A reused page started before this screen, which only knows it as ready.
      if (isReady || startedFrame.current === frame) setReloads((count) => count + 1)
      startedFrame.current = frame
    },
    onTierUnknownTokens({ gen, tokens }) {
      commands.sendTierVariants(gen, sent.current?.table.variantsFor(tokens) ?? [])
    },
    async onGlossRequest({ gen, words }) {
      commands.sendWordGlosses(gen, await fetchWordGlosses(words))
    },
  }
}

async function tierTableFor(tiers: readonly number[], fade: boolean): Promise<TierTable> {
  const key = `${wordwiseTierMask(tiers)}${fade ? '|fade' : ''}`
  if (built?.key === key) return built.table
  // The lemmatizer is large, and the book need not wait for it.
  const { loadTierTable } = await import('./tierTable')
  const table = await loadTierTable(tiers, fade)
  built = { key, table }
  return table
}
