/** Target words of an article and the block behind its last paragraph. */
export const ARTICLE_END_CSS = `
.nuvik-tw {
  text-decoration: underline .4em rgba(76, 147, 255, .32);
  text-underline-offset: -.2em;
  -webkit-text-decoration-skip: none;
  text-decoration-skip-ink: none;
}
.nuvik-article-end {
  margin-top: 2.4em;
  padding-bottom: 2.2em;
  text-align: center;
  -webkit-user-select: none;
  user-select: none;
  -webkit-touch-callout: none;
}
.nuvik-article-end .ne-rule {
  display: block;
  width: 2em;
  height: 1px;
  margin: 0 auto 1em;
  background: currentColor;
  opacity: .22;
}
.nuvik-article-end .ne-words {
  display: flex;
  flex-wrap: wrap;
  justify-content: center;
  gap: .45em;
  margin-bottom: 1.5em;
}
.nuvik-article-end .ne-word {
  padding: .25em .8em;
  border: 1px solid rgba(76, 147, 255, .5);
  border-radius: 99em;
  background: rgba(76, 147, 255, .14);
  color: color-mix(in srgb, #3478e0 80%, currentColor) !important;
  font-size: .76em;
  font-weight: 600;
}
.nuvik-article-end .ne-done {
  display: block;
  font-size: 1em;
  font-weight: 700;
}
.nuvik-article-end .ne-sub {
  display: block;
  margin-top: .4em;
  font-size: .72em;
  line-height: 1.5;
  opacity: .55;
}
.nuvik-article-end .ne-btn {
  min-height: 44px;
  margin-top: 1em;
  padding: .6em 1.8em;
  border: 0;
  border-radius: 99em;
  background: #2f6fe0;
  color: #fff;
  font-family: inherit;
  font-size: .8em;
  font-weight: 600;
  cursor: pointer;
}`

/** Important throughout, because the reader's own rules for headings and paragraphs are. */
export const ARTICLE_CSS = `
body.nuvik-article {
  padding-top: 2em !important;
}
body.nuvik-article h1 {
  margin: 0 0 .9em !important;
  font-weight: 700 !important;
  line-height: 1.30 !important;
  letter-spacing: -.01em !important;
  text-wrap: balance !important;
}
body.nuvik-article h1,
body.nuvik-article p {
  text-indent: 0 !important;
  text-align: start !important;
  -webkit-hyphens: none !important;
  hyphens: none !important;
}
body.nuvik-article h1.nuvik-at--s { font-size: 1.45em !important; }
body.nuvik-article h1.nuvik-at--m { font-size: 1.30em !important; }
body.nuvik-article h1.nuvik-at--l { font-size: 1.15em !important; }`
