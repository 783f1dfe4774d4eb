/** The texts of a chapter as it was loaded, to undo changes that are about to be made anew. */
const originals = new WeakMap<Document, [node: Text, text: string][]>()

export function keepTexts(doc: Document): void {
  if (!doc.body || originals.has(doc)) return
  const walker = doc.createTreeWalker(doc.body, NodeFilter.SHOW_TEXT)
  const texts: [Text, string][] = []
  while (walker.nextNode()) {
    const node = walker.currentNode as Text
    texts.push([node, node.data])
  }
  originals.set(doc, texts)
}

/** Text that marks have moved into other nodes is left alone. */
export function restoreTexts(doc: Document): void {
  for (const [node, text] of originals.get(doc) ?? []) {
    if (node.isConnected && node.data !== text) node.data = text
  }
}
