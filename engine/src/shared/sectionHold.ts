import type { EngineSection } from './book'

/** A claim on the address of a section's document, which stays valid until the claim is released. */
export interface SectionHold {
  readonly address: Promise<string>
  /** May be called again without effect, and also while the address is still on its way. */
  release(): void
}

interface LoadedSection {
  address: Promise<string>
  holders: number
}

/**
 * Some formats count their `load` calls, others revoke the one address at the first `unload`:
 * holders of the same section therefore share one `load`, and the last one to go unloads it.
 */
const loaded = new WeakMap<EngineSection, LoadedSection>()

export function holdSection(section: EngineSection): SectionHold {
  const entry = loaded.get(section) ?? load(section)
  entry.holders++
  let held = true
  return {
    address: entry.address,
    release() {
      if (!held) return
      held = false
      entry.holders--
      entry.address.then(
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
  const entry: LoadedSection = { address: addressOf(section), holders: 0 }
  loaded.set(section, entry)
  entry.address.catch(() => {
    if (loaded.get(section) === entry) loaded.delete(section)
  })
  return entry
}

async function addressOf(section: EngineSection): Promise<string> {
  if (!section.load) throw new Error('This section has no content')
  const address = await section.load()
  if (typeof address !== 'string') throw new Error(`${address} is not string`)
  return address
}
