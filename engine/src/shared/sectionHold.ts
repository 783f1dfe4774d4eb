import type { EngineSection } from './book'

/** A claim on the URL of a section's document, which stays valid until the claim is released. */
export interface SectionHold {
  readonly url: Promise<string>
  /** May be called again without effect, and also while the URL is still on its way. */
  release(): void
}

interface LoadedSection {
  url: Promise<string>
  holders: number
}

/**
 * Some formats count their `load` calls, others revoke the one URL at the first `unload`:
 * holders of the same section therefore share one `load`, and the last one to go unloads it.
 */
const loaded = new WeakMap<EngineSection, LoadedSection>()

export function holdSection(section: EngineSection): SectionHold {
  const entry = loaded.get(section) ?? load(section)
  entry.holders++
  let held = true
  return {
    url: entry.url,
    release() {
      if (!held) return
      held = false
      entry.holders--
      entry.url.then(
        () => {
          if (entry.holders > 0 || loaded.get(section) !== entry) return
          loaded.delete(section)
          section.unload?.()
        },
        () => undefined,
      )
    },
  }
}

function load(section: EngineSection): LoadedSection {
  const entry: LoadedSection = { url: urlOf(section), holders: 0 }
  loaded.set(section, entry)
  entry.url.catch(() => {
    if (loaded.get(section) === entry) loaded.delete(section)
  })
  return entry
}

async function urlOf(section: EngineSection): Promise<string> {
  if (!section.load) throw new Error('This section has no content')
  const url = await section.load()
  if (typeof url !== 'string') throw new Error(`${url} is not string`)
  return url
}
