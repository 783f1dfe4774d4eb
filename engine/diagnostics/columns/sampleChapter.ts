/** Indents, justified lines, headings, a quotation and a list: what a page break can cut through. */
const STYLE = `
html { font: 17px/1.75 Georgia, "Times New Roman", "Songti SC", serif }
p { margin: 0 0 .65em; text-indent: 1.5em; text-align: justify }
h2 { margin: .9em 0 .5em; font-size: 1.25em }
blockquote { margin: .7em 1.6em; font-style: italic }
ul { margin: .4em 0 .7em; padding-left: 1.5em }
li { margin: .25em 0 }
em { font-style: italic }
strong { font-weight: 700 }`

/**
 * The body of one chapter, used for both. PROBE_OFFSETS in alignProbes.ts counts characters of the
 * finished sample, so adding or removing text here moves what those offsets point to.
 */
const ROUND = `
<p>读一本外文书，最先用完的往往不是词汇，而是注意力。每遇到一个生词，视线就要离开句子一次；等查完回来，前半句已经凉了。有经验的读者因此学会了取舍：挡住去路的词才停下来查，其余的先放过去，等它第二次、第三次出现再说。这种读法叫作 <em>extensive reading</em>，它相信数量自会带来理解。与之相对的 close reading 则一字不肯放过，一个下午也许只读两页。两种读法并无高下，难的是知道眼前这一页该用哪一种，并且不为另一种感到愧疚。</p>
<p>批注是注意力留下的脚印。旧书的页边常有前一位主人的铅笔字，有时是一个问号，有时只是一道浅浅的竖线，英文里把这些统称为 "marginalia"。它们很少有完整的句子，却准确地记下了一个人在哪里慢了下来。多年以后重读，正文还是原来的正文，批注却像出自陌生人之手：当年觉得艰深的地方如今一望而知，当年轻轻放过的一句 by the way 反倒成了全章的关键。可见书没有变，变的是读书的人，而页边恰好替他保存了变化的证据。</p>
<blockquote>一本读过的书应当比新书厚一些，多出来的那一部分，是读者自己夹进去的时间与疑问。</blockquote>
<p>到了屏幕上，页边消失了，页本身也不再固定。字号一改，整章文字便重新流动，昨天在左上角的那句话，今天可能落到了下一页的末尾。人对位置的记忆，也就是所谓 spatial memory，于是失去了依靠。好的排版能做的补偿其实很朴素：<strong>该不动的东西一点也不要动</strong>。翻页的时候，手指下面那一页必须和刚才看到的完全一样，行首不多出缩进，行尾不忽然变得参差，哪怕只差半个像素，眼睛也会察觉，然后从故事里醒过来。</p>
<p>所以工具最好的状态是被人忘记。查词应当像抬一下眼皮那样轻，做记号应当像折一下书角那样快，复习则留到合上书以后，交给 spaced repetition 去安排。读者只需要管一件事，就是顺着句子往下走。至于走得快还是慢，一天十页还是一百页，其实都不要紧；要紧的是明天还愿意 pick up the book，从昨天停下的那一行接着读下去。</p>
<ul>
<li>先把整段读完，再决定哪一个生词值得停下来查一查。</li>
<li>记下生词的时候，连同它所在的那个句子一起保存下来。</li>
<li>批注只写当时的疑问，答案不妨留给下一次重读的自己。</li>
<li>每天在同一个时间翻开书，哪怕只读一页也不要轻易中断。</li>
</ul>`

export function writeSampleDoc(doc: Document): void {
  // The chapters differ only in the number in their heading. Each sentence of the body therefore
  // occurs twice, and its text alone does not tell where it stands.
  const chapters = ['一', '二'].map((n) => `<h2>第${n}章 · 论注意力与批注</h2>${ROUND}`)
  doc.open()
  // Without the doctype the frame would be in quirks mode, where the body takes over as scrolling
  // element, while the measurements scroll and read the root.
  doc.write(
    `<!doctype html><html lang="zh-CN"><head><style>${STYLE}</style></head><body>\n${chapters.join('\n')}\n</body></html>`,
  )
  // Ends the parser's input; until then the document counts as still loading.
  doc.close()
}
