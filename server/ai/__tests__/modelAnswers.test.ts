/*
 * Feeds the readers of model answers with the many shapes in which models reply, without any
 * server or model. Each large table holds different spellings of one answer and expects the same
 * result for all of them, so a new shape is covered by adding a row. Other tests check what fits
 * on a card, what may be shown while an answer is still growing, and how stories are read from
 * broken JSON or plain text.
 */
import { expect, test } from 'vitest'
import { readExplanation } from '../explanation'
import { readGrammarAnswer } from '../grammarAnswer'
import { readModelJson } from '../modelJson'
import { readStory } from '../story'

/**
 * The meaning is put together from two rows: `joinPhrase` adds the phrase in brackets because it
 * contains "put", the word that was looked up.
 */
const WHOLE = {
  pos: 'v.',
  meaning: '忍受（put up with）',
  sense: '这里说她忍了很久。',
  translation: '她忍了他三年。',
}

// Besides the layout, the rows vary what surrounds the texts: a farewell behind a blank row, a
// note with its own label, a full stop after the meaning, "verb" or 动词 for "v.". None of it may
// reach the result.
test.each([
  [
    'as asked for',
    'PHRASE: put up with\nPOS: v.\nMEANING: 忍受\nSENSE: 这里说她忍了很久。\nTRANSLATION: 她忍了他三年。',
  ],
  [
    'Markdown, a preamble and a farewell',
    '好的，以下是解释：\n\n**PHRASE:** put up with\n- **POS**: verb\n**Meaning（释义）：** 忍受。\n**SENSE:**\n这里说她忍了很久。\n\n**TRANSLATION:** 她忍了他三年。\n\n希望对你有帮助！',
  ],
  [
    'Chinese labels in a fence, with a note',
    '```\n短语：put up with\n词性：动词\n释义：v. 忍受\n解释：这里说她忍了很久。\n翻译：她忍了他三年。\n```\n注：put 的过去式也是 put。',
  ],
  [
    'a numbered list',
    '1. PHRASE: put up with\n2. POS: v.\n3. MEANING: 忍受\n4. SENSE: 这里说她忍了很久。\n5. TRANSLATION: 她忍了他三年。',
  ],
  [
    'a table',
    '| 项目 | 内容 |\n|---|---|\n| PHRASE | put up with |\n| POS | v. |\n| MEANING | “忍受” |\n| SENSE | 这里说她忍了很久。 |\n| TRANSLATION | 她忍了他三年。 |',
  ],
  [
    'labels in brackets, others than asked for, and quotes around a text',
    '【PHRASE】put up with\n【POS】v.\n【MEANING】忍受\n拼音：rěn shòu\n【SENSE】：这里说她忍了很久。\n例句：She put up with it.\n【TRANSLATION】"她⟦忍了⟧他三年。"',
  ],
  [
    'all in one row',
    'PHRASE: put up with, POS: v., MEANING: 忍受, SENSE: 这里说她忍了很久。 TRANSLATION: 她忍了他三年。',
  ],
  [
    'JSON with a straight quote in a text',
    'Here it is:\n{"word": "put", "answer": {"phrase": "put up with", "pos": "v.", "meaning": "忍受", "sense": "这里说她忍了很久。",\n"translation": "她忍了他三年。", "example": "She said "no".",}}',
  ],
])('an explanation is read: %s', (_, answer) => {
  expect(readExplanation(answer, { word: 'put', isWhole: true })).toEqual(WHOLE)
})

// The first two phrases are too long for a card. "take advantage of" would make 21 characters with
// its meaning and brackets, while "take advantage…" makes 19; a shortened phrase must still
// contain the word. "not a phrase" lacks "river" and is ignored, and the long note is cut from the
// meaning. "tolerate" has no Chinese characters, so nothing is left.
test.each([
  ['advantage', 'MEANING: 利用\nPHRASE: take advantage of', '利用（take advantage…）'],
  [
    'tail',
    'MEANING: 摸不着头脑\nPHRASE: make neither head nor tail of',
    '摸不着头脑（make…tail of）',
  ],
  [
    'river',
    'PHRASE: not a phrase\nMEANING: 河；河流（这里指流经村子的那一条，它每年春天都会涨水）',
    '河；河流',
  ],
  ['put', 'PHRASE: -\nMEANING: tolerate', ''],
])('the meaning of %s fits a card, or is left out', (word, answer, meaning) => {
  expect(readExplanation(answer, { word, isWhole: true }).meaning).toBe(meaning)
})

test('an answer without labels is taken for what was asked for, unless it is broken JSON', () => {
  const reading = { word: 'put up with', isWhole: true, bareText: 'TRANSLATION' } as const
  // Only the first paragraph is taken, so the remark behind the blank row is left out.
  expect(readExplanation('**忍受**\n\n（这是固定搭配。）', reading).translation).toBe('忍受')
  // The brace marks this as JSON that broke off, and showing its raw text as a translation would
  // be worse than showing none.
  expect(readExplanation('{"译": "忍受', reading).translation).toBe('')
})

test('while an explanation grows, nothing that was passed on is taken back', () => {
  const answer = `MEANING: 河岸\nSENSE: 指河边，不是银行。\n**TRANSLATION**: 他坐在河岸上。\n\`\`\``
  let former = { pos: '', meaning: '', sense: '', translation: '' }
  for (let end = 0; end <= answer.length; end++) {
    // Each cut stands for a moment of the stream. At "TRANS" the last row has no label yet and at
    // most 20 characters, so it is held back; otherwise it would join the sense and vanish again
    // once the label is complete. A meaning is held back until its row ends, while sense and
    // translation grow visibly.
    const now = readExplanation(answer.slice(0, end), { word: 'bank', isWhole: false })
    for (const field of ['meaning', 'sense', 'translation'] as const) {
      expect(now[field].startsWith(former[field])).toBe(true)
    }
    former = now
  }
  // Keeps the loop from passing with texts that stay empty, and shows that the closing fence
  // doesn't end up in the translation.
  expect(former).toMatchObject({ meaning: '河岸', translation: '他坐在河岸上。' })
})

// The rows differ in the order of role and text, in the language of the roles, and in how nesting
// is shown: by a dash in the rows, by inner `parts` in JSON.
test.each([
  [
    'as asked for',
    'SUMMARY: 主从复合句。\nTRANSLATION: 他走时天在下雨。\n状语 时间状语从句 | When he left\n- 主语 | he\n- 谓语 | left\n主语 | it\n谓语 | was raining',
  ],
  [
    'a table, English roles and another order',
    '**结构**：主从复合句。\n翻译：他走时天在下雨。\n| Subject | it（天气） |\n| Predicate (谓语) | was raining. |\n| 时间状语从句 | when he left |\n|  - 主语 | he |\n|  - verb | left |',
  ],
  [
    'no bars, and Chinese words behind',
    '结构：主从复合句。\n翻译：他走时天在下雨。\n时间状语从句 When he left\n- 主语 he\n- 谓语 left（离开）\n主语（it）：天气\nwas raining —— 谓语',
  ],
  [
    'JSON, each part with names of its own',
    '```json\n{"summary": "主从复合句。", "translation": "他走时天在下雨。", "parts": [{"role": "状语", "label": "时间状语从句", "text": "When he left", "parts": [{"subject": "he", "role": "主语"}, {"type": "verb", "text": "left"}]}, {"text": "it", "role": "subject"}], "谓语": "was raining"}\n```',
  ],
  [
    'English roles beside finer Chinese names',
    '结构：主从复合句。\n翻译：他走时天在下雨。\n时间状语从句 | When he left\n- subject 人称代词 | he\n- 谓语 | left\nsubject 形式代词 | it\n谓语 | was raining',
  ],
  [
    'several parts in one row',
    '结构：主从复合句。\n翻译：他走时天在下雨。\n时间状语从句 | When he left\n- 主语 | he\n- 谓语 | left\n主语：it；谓语：was raining。',
  ],
])('a grammar answer is read: %s', (_, answer) => {
  // Texts come out as the sentence has them, so "when he left" in the table becomes "When he
  // left". Five parts and the root of the tree make six nodes. The part "he" is compared by its
  // text alone, so its role and label are left open.
  expect(readGrammarAnswer(answer, 'When he left, it was raining.')).toMatchObject({
    summary: '主从复合句。',
    translation: '他走时天在下雨。',
    nodes: 6,
    tree: {
      children: [
        {
          role: '状语',
          label: '时间状语从句',
          text: 'When he left',
          children: [{ text: 'he' }, { role: '谓语', text: 'left' }],
        },
        { role: '主语', text: 'it' },
        { role: '谓语', text: 'was raining' },
      ],
    },
  })
})

test('JSON is read although its texts hold speech and line ends', () => {
  // The quotes around the speech are not escaped and `\n` is a real line break here, so
  // `JSON.parse` alone would throw on this answer.
  const answer =
    '{"paragraphs": ["He said "no," and\nleft.", "“Why?” asked "Ann"."], "questions": []}'
  expect(readModelJson(`Here it is:\n${answer}`)).toEqual({
    paragraphs: ['He said "no," and\nleft.', '“Why?” asked "Ann".'],
    questions: [],
  })
})

test('a short that came as plain text is read without what stands around it', () => {
  // The second paragraph starts with a quotation mark and is short, but must still count as part
  // of the story, unlike the greeting, the title and the question.
  const paragraphs = ['A ferry crossed the bay.', '“Is it late?” asked Ann.']
  const answer = `Here is your text:\n\n**The Ferry**\n\n${paragraphs.join('\n\n')}\n\n### Questions\n\nWhat is a ferry?`
  // Both paragraphs together have ten words, the same number as `length`, and "ferry" occurs in
  // the first, so no word is missed.
  const wanted = { words: ['ferry'], minOccur: 1, length: 10 }
  expect(readStory(answer, wanted)).toMatchObject({
    body: paragraphs.join('\n\n'),
    missed: [],
    questions: [],
  })
})
