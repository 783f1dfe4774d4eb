import { dropDeadCandidates, rewriteSrcset } from '../shared/markup/srcset'
import { type LoadReference, replaceCSS } from './css'
import { NS } from './xml'

/**
 * Points everything a section document shows to loaded resources, one reference after another.
 * Links stay as they are: following them is the reader's business.
 */
export async function replaceReferences(
  doc: Document,
  load: LoadReference,
  { isFixedLayout = false } = {},
): Promise<void> {
  if (doc.contentType !== 'text/html') await replaceInstructions(doc, load)
  const rewrite = async (
    selector: string,
    attribute: string,
    change: (text: string, element: Element) => Promise<string> = load,
  ) => {
    for (const element of doc.querySelectorAll(selector)) {
      element.setAttribute(attribute, await change(element.getAttribute(attribute) ?? '', element))
    }
  }
  // A picture is sharpest in its own size, and the parts of a drawing must keep fitting together.
  const css = (text: string, element: Element) =>
    replaceCSS(text, load, { keepSizes: isFixedLayout || element.closest('img, svg') !== null })
  // Other links name chapters: each would bring the next one along, and so the whole book.
  await rewrite('link[rel~="stylesheet" i][href], image[href]', 'href')
  await rewrite('[src]', 'src')
  await rewrite('[poster]', 'poster')
  await rewrite('object[data]', 'data')
  await rewrite('[srcset]:not([srcset=""])', 'srcset', (text) => rewriteSrcset(text, load))
  dropDeadCandidates(doc)
  for (const element of doc.querySelectorAll('[*|href]:not([href], a)')) {
    const reference = element.getAttributeNS(NS.xlink, 'href')
    if (reference !== null) element.setAttributeNS(NS.xlink, 'xlink:href', await load(reference))
  }
  for (const style of doc.querySelectorAll('style')) {
    if (style.textContent) style.textContent = await css(style.textContent, style)
  }
  await rewrite('[style]', 'style', css)
}

/** Drawings name their style sheets in instructions before the first element. */
async function replaceInstructions(doc: Document, load: LoadReference): Promise<void> {
  for (const node of [...doc.childNodes]) {
    if (node.nodeType !== Node.PROCESSING_INSTRUCTION_NODE) return
    const instruction = node as ProcessingInstruction
    const { data, target } = instruction
    const match = /(?:^|\s)href\s*=\s*(?:"([^"]*)"|'([^']*)')/i.exec(data)
    if (!match) continue
    const attribute = `href="${await load(match[1] ?? match[2] ?? '')}"`
    const changed = data.replace(match[0], () => ` ${attribute}`).trim()
    instruction.replaceWith(doc.createProcessingInstruction(target, changed))
  }
}
