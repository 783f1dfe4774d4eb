/** Puts a style sheet of the reader into a chapter, behind the book's own or ahead of them. */
export function addStyleOnce(
  doc: Document,
  id: string,
  css: string,
  place: 'append' | 'prepend' = 'append',
): void {
  const home = doc.head ?? doc.documentElement
  if (!home || home.querySelector(`style#${id}`)) return
  const style = doc.createElement('style')
  style.id = id
  style.textContent = css
  home[place](style)
}

/** The same value again would make the browser compute the styles of the whole chapter anew. */
export function setRootAttribute(doc: Document, name: string, value: string): void {
  const root = doc.documentElement
  if (root && root.getAttribute(name) !== value) root.setAttribute(name, value)
}
