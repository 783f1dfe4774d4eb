/** A resource whose URL is being made or in use. While it is made it can hold other resources. */
export interface ServedResource {
  readonly key: string
}

interface Resource extends ServedResource {
  holders: number
  url: Promise<string | undefined>
  /** Known once the URL is made; only then can it be revoked. */
  made?: string
  isSettled: boolean
  held: Set<Resource>
  waitsFor?: Resource
}

type Content = Blob | null | undefined

/**
 * One object URL per resource, shared by everything that shows it and revoked when the last
 * holder lets go. Overlapping requests for a resource wait for the same URL.
 */
export class ObjectUrls {
  readonly #resources = new Map<string, Resource>()

  /**
   * The URL of a resource, made from `load` on first use; nothing when there is no content.
   * Without a holder every call counts and needs its own `release`. A holding resource counts once
   * and lets go by itself; it must wait for each URL before it asks for the next.
   */
  async hold(
    key: string,
    load: (resource: ServedResource) => Promise<Content>,
    holder?: ServedResource,
  ): Promise<string | undefined> {
    const resource = this.#resources.get(key) ?? this.#make(key, load)
    const parent = holder as Resource | undefined
    if (!parent?.held.has(resource)) resource.holders++
    if (!parent) return resource.url
    parent.held.add(resource)
    parent.waitsFor = resource
    try {
      return await resource.url
    } finally {
      parent.waitsFor = undefined
    }
  }

  /** True when the resource is itself waiting for the holder, so that neither would ever be made. */
  isCircular(key: string, holder: ServedResource | undefined): boolean {
    let resource = this.#resources.get(key)
    while (resource && resource !== holder) resource = resource.waitsFor
    return resource !== undefined
  }

  release(key: string): void {
    const resource = this.#resources.get(key)
    if (resource) this.#letGo(resource)
  }

  destroy(): void {
    for (const resource of this.#resources.values()) this.#drop(resource)
  }

  #make(key: string, load: (resource: ServedResource) => Promise<Content>): Resource {
    const resource: Resource = {
      key,
      holders: 0,
      url: Promise.resolve(undefined),
      isSettled: false,
      held: new Set(),
    }
    this.#resources.set(key, resource)
    // Starts a moment later, when the caller is already known to wait for it.
    resource.url = Promise.resolve(resource)
      .then(load)
      .then((content) => {
        if (content) resource.made = URL.createObjectURL(content)
        return resource.made
      })
      .finally(() => {
        resource.isSettled = true
        if (!resource.made || this.#resources.get(key) !== resource) this.#drop(resource)
      })
    return resource
  }

  #letGo(resource: Resource): void {
    resource.holders--
    if (resource.holders === 0) this.#drop(resource)
  }

  /**
   * Revokes the URL of a resource and releases what it holds; one that is still being made is
   * dropped again when it is finished.
   */
  #drop(resource: Resource): void {
    if (this.#resources.get(resource.key) === resource) this.#resources.delete(resource.key)
    if (!resource.isSettled) return
    if (resource.made) URL.revokeObjectURL(resource.made)
    for (const child of resource.held) this.#letGo(child)
    resource.held.clear()
  }
}
