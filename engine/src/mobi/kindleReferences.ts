/** A place in a KF8 book: a fragment's number and an offset in its bytes. */
export interface FragmentPosition {
  fid: number
  off: number
}

export function makePosURI(fid = 0, off = 0): string {
  const write = (value: number, length: number) =>
    value.toString(32).toUpperCase().padStart(length, '0')
  return `kindle:pos:fid:${write(fid, 4)}:off:${write(off, 10)}`
}

export function parsePosURI(uri: string | null | undefined): FragmentPosition {
  const [, fid, off] = /fid:(\w+):off:(\w+)/.exec(uri ?? '') ?? []
  if (fid === undefined || off === undefined) throw new Error(`${uri} is no place in this book`)
  return { fid: Number.parseInt(fid, 32), off: Number.parseInt(off, 32) }
}

/** Something that the markup or a style sheet shows: a flow of the text or a resource record. */
export interface ResourceReference {
  kind: 'flow' | 'embed'
  number: number
  type?: string
}

const RESOURCE = /kindle:(flow|embed):(\w+)(?:\?mime=(\w+\/[-+.\w]+))?/g

export function findResources(text: string): string[] {
  return [...new Set(text.match(RESOURCE))]
}

/** Writes URLs in place of references. */
export function replaceResources(text: string, urls: Map<string, string>): string {
  return text.replace(RESOURCE, (reference) => urls.get(reference) ?? reference)
}

export function parseResource(reference: string): ResourceReference {
  const [, kind, number = '', type] = new RegExp(RESOURCE.source).exec(reference) ?? []
  return { kind: kind as ResourceReference['kind'], number: Number.parseInt(number, 32), type }
}
