import { expect, test } from 'vitest'
import {
  definitionsByPos,
  entriesAsWritten,
  firstSelectedWord,
  isInflectionOnly,
  mainSensesFirst,
  normalizePosTag,
  splitDefinitionParts,
} from '../glossLines'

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

test.each([
  ['core. 看\nv. 看\nv. 看起来\nn. 目光', 'v. 看|看起来/n. 目光'],
  ['core. 跑；奔跑\nvi. 跑；奔跑；行驶\nn. 赛跑', 'vi. 跑；奔跑|行驶/n. 赛跑'],
  ['v. 帮助\nn. 帮助', 'v. 帮助/n. 帮助'],
])('the main senses of %j are %j', (t, groups) => {
  const found = mainSensesFirst({ t })
  expect(found.map((group) => `${group.pos} ${group.definitions.join('|')}`).join('/')).toBe(groups)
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

test.each([
  ['smith', ['smith', 'n. 铁匠\nn. 史密斯']],
  ['Smith', ['Smith', 'n. 史密斯\nn. 铁匠']],
])('a text that writes "%s" means %j', (written, [headword, t]) => {
  const entries = [{ headword: 'Smith', entry: { t: 'n. 史密斯\nn. 铁匠' } }]
  expect(entriesAsWritten(entries, written)).toMatchObject([{ headword, entry: { t } }])
})

test('"aids" in small letters is the plural before it is the disease', () => {
  const disease = { headword: 'AIDS', entry: { t: 'n. 艾滋病' } }
  const help = { headword: 'aid', entry: { t: 'n. 援助' } }
  expect(entriesAsWritten([disease, help], 'aids')).toEqual([help, disease])
})
