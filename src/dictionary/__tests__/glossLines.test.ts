/*
 * Checks how raw gloss text is sorted into part-of-speech groups, along with the small readers of
 * tags, inflection notes and selections. The table flattens the groups of each gloss into one
 * string, so a row pins order, labels and definitions together.
 */
import { expect, test } from 'vitest'
import {
  definitionsByPos,
  firstSelectedWord,
  isInflectionOnly,
  normalizePosTag,
  splitDefinitionParts,
} from '../glossLines'

// In the "vbd." row that tag is no known prefix and stays in the text. Both "n." lines are empty
// once their tags are gone and drop out, so the entry's own "verb" names the line that is left.
test.each([
  ['n. 苹果；苹果树\nN. 苹果', '', 'n. 名词 苹果；苹果树'],
  ['n. 苹果，梨\nn. 梨，苹果', '', 'n. 名词 苹果，梨'],
  ['[网络] 苹果公司', '', 'other 其他 苹果公司'],
  ['苹果', 'noun 1', 'n. 名词 苹果'],
  ['这', 'article', 'art. 冠词 这'],
  ['adj. 关闭的\nv. close的过去式', '', 'adj. 形容词 关闭的/v. 动词 close的过去式'],
  ['v. choose的过去式\nn. 动产', '', 'v. 动词 choose的过去式/n. 名词 动产'],
  [
    'vbn. 完成的\nVt. 做\na. 好的\ncore. 芯',
    '',
    'core. 核心义 芯/v. 动词 完成的/vt. 及物动词 做/adj. 形容词 好的',
  ],
  ['vbd. 去\nn.\nn. [网络] [计]', 'verb', 'v. 动词 vbd. 去'],
  ['', 'noun', ''],
])('the gloss %j (%s) groups as %j', (t, pos, groups) => {
  const found = definitionsByPos({ t, pos })
  const lines = found.map((group) => [group.pos, group.posLabel, ...group.definitions].join(' '))
  expect(lines.join('/')).toBe(groups)
})

test('small readings of a gloss', () => {
  expect(['noun:2', 'adj/adv', 'vt./vi.', 'n.', 'Xyz'].map(normalizePosTag)).toEqual([
    'n.',
    'adj.',
    'vt.',
    'n.',
    'xyz',
  ])
  expect(splitDefinitionParts('做（某事，某物）；完成')).toEqual(['做（某事，某物）', '完成'])
  expect(['v. go的过去式', 'v. 去', ''].map((t) => isInflectionOnly({ t }))).toEqual([
    true,
    false,
    false,
  ])
  const selections = ['“Hello,” she said', '—', '‘’Twas’', '4pm.', 'Étude!', 'a']
  expect(selections.map(firstSelectedWord)).toEqual(['Hello', '', '’Twas', '4pm', 'Étude', 'a'])
})
