import { isElement, isText } from '../nodeKinds'
import { isBlank } from './blankText'
import { ownTextFilter } from './ownText'
import { withoutSoftHyphens } from './softHyphens'

/** Elements at whose edges a line ends. */
export const BLOCKS: ReadonlySet<string> = new Set(
  `address article aside blockquote br caption center dd details div dl dt fieldset figcaption figure
  footer form h1 h2 h3 h4 h5 h6 header hgroup hr li main nav ol p pre section table tbody td tfoot th
  thead tr ul`.split(/\s+/),
)

/**
 * The text below a node with a line break between any two blocks, or the last word of a heading would
 * join the first one after it.
 */
export function textWithBlockBreaks(root: Node): string {
  const texts: string[] = []
  let followsEdge = false
  const visit = (node: Node) => {
    if (isText(node)) {
      const isWritten = !isBlank(node.data)
      if (isWritten && followsEdge && texts.length > 0) texts.push('\n')
      if (isWritten) followsEdge = false
      texts.push(node.data)
      return
    }
    if (node !== root && ownTextFilter(node) === NodeFilter.FILTER_REJECT) return
    const isBlock = isElement(node) && BLOCKS.has(node.localName.toLowerCase())
    followsEdge ||= isBlock
    for (let child = node.firstChild; child; child = child.nextSibling) visit(child)
    followsEdge ||= isBlock
  }
  visit(root)
  return withoutSoftHyphens(texts.join(''))
}
