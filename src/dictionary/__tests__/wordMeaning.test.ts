/*
 * Checks which headword a written word leads to, and in which order its parts of speech and senses
 * appear. Most tests go through one helper, which finds entries in a small table by way of
 * wordForms, hands them to wordMeaning and flattens the answer into a string. The first table of
 * cases gives no sentence, so form, capitals and entries decide; the second adds sentences that
 * can overrule them. The last two tests build their entries by hand.
 */
import { expect, test } from 'vitest'
import { wordMeaning } from '../wordMeaning'
import { wordForms } from '../worker/lookup'

/**
 * Keys must differ by more than their capitals, since they are looked up in lower case and a later
 * one would replace an earlier one. The order of the lines in a gloss matters as well: the tests
 * expect it to show wherever neither form nor sentence changes it.
 */
const ENTRIES: Record<string, string> = {
  AIDS: 'n. 艾滋病\nv. aid的第三人称单数和复数',
  March: 'n. 三月\nn. 行军\nv. 行进',
  Monday: 'n. 星期一\nn. 周一',
  Russian: 'core. 俄罗斯的\nadj. 俄罗斯的\nn. 俄语\nn. 俄罗斯人',
  Smith: 'n. 史密斯\nn. 铁匠',
  aid: 'n. 援助',
  answer: 'n. 答案\nv. 回答',
  being: 'core. 是\nv. 是\nn. 生物',
  believe: 'v. 相信',
  belief: 'n. 信念',
  call: 'core. 打电话\nv. 打电话\nv. 叫\nn. 电话',
  called: 'v. 叫\nv. 喊',
  close: 'v. 关\nadv. 靠近',
  compose: 'v. 作曲\nv. 组成',
  composed: 'adj. 镇静的\nv. compose的过去式和过去分词',
  find: 'v. 找到',
  found: 'v. 创立\nv. find的过去式',
  general: 'core. 总的\nadj. 总的\nn. 将军',
  grave: 'n. 坟墓\nadj. 严重的',
  like: 'prep. 像\nv. 喜欢',
  look: 'core. 看；瞧\nv. 看；瞧；显得\nv. 看起来\nn. 目光',
  strange: 'adj. 奇怪的\nadv. 奇怪地\nn. 怪事',
  swing: 'core. 摇摆\nv. 摇摆\nn. 秋千',
  stranger: 'n. 陌生人\nadj. strange的比较级',
  open: 'v. 打开',
  opening: 'n. 开口\nv. open的现在分词',
  rave: 'v. 极力赞扬\nn. 舞会',
  raving: 'v. rave的现在分词\nn. 胡说',
  relate: 'v. 讲述',
  related: 'adj. 有关的',
  specie: 'n. 硬币',
  species: 'n. 物种',
  stable: 'core. 稳定的\nadj. 稳定的\nn. 马厩',
  think: 'v. 想',
  thought: 'v. think的过去式\nn. 想法',
  whisper: 'v. 低语\nn. 传言',
  whispering: 'v. whisper的现在分词',
  wife: 'n. 老婆\nn. 妻子',
  wive: 'vt. 娶',
  wives: 'n. 妻子\nn. wife的复数',
}

/**
 * Leads from the lower-case form back to the key as the table writes it, such as "aids" to "AIDS".
 */
const headwords = new Map(Object.keys(ENTRIES).map((word) => [word.toLowerCase(), word]))

/**
 * Gives the headword and then each group, parted by slashes, with bars between the senses. For
 * "look" the core line 看；瞧 leads the verb group instead of forming its own, and of the verb line
 * 看；瞧；显得 only 显得 is left to add: "look / v. 看；瞧|显得|看起来 / n. 目光".
 */
function read(written: string, form = written.toLowerCase(), sentence = ''): string {
  // Entries keep the order in which wordForms names the forms; forms that the table lacks are
  // skipped.
  const allEntries = wordForms(form).flatMap((word) => {
    const headword = headwords.get(word)
    return headword ? [{ headword, entry: { t: ENTRIES[headword] } }] : []
  })
  const { headword, groups } = wordMeaning(written, { form, allEntries }, sentence)!
  return [
    headword,
    ...groups.map(({ pos, definitions }) => `${pos} ${definitions.join('|')}`),
  ].join(' / ')
}

// For "wives", wife lists 老婆 before 妻子, but the entry of the form has 妻子 and so moves it to the
// front; 娶 follows from wive. For "called", its own 叫 and 喊 come first and call adds only 打电话, as
// 叫 is there already. "aids" in small letters puts 援助 of aid before 艾滋病, though the entry AIDS has
// its own sense ahead of the note.
test.each([
  ['look', 'look / v. 看；瞧|显得|看起来 / n. 目光'],
  // The ending tells the part of speech.
  ['looks', 'look / v. 看；瞧|显得|看起来 / n. 目光'],
  ['stables', 'stable / n. 马厩 / adj. 稳定的'],
  ['gravest', 'grave / adj. 严重的 / n. 坟墓'],
  ['believes', 'believe / v. 相信 / n. 信念'],
  ['beings', 'being / n. 生物 / v. 是'],
  ['ravings', 'raving / n. 胡说 / v. 极力赞扬'],
  ['whisperings', 'whisper / v. 低语 / n. 传言'],
  // The note's place in the entry tells which word comes first.
  ['thought', 'think / v. 想 / n. 想法'],
  ['composed', 'composed / adj. 镇静的 / v. 作曲|组成'],
  // Without a note, the base's senses still follow, but not those of another word.
  ['related', 'related / adj. 有关的 / v. 讲述'],
  ['species', 'species / n. 物种'],
  ['stranger', 'stranger / n. 陌生人 / adj. 奇怪的 / adv. 奇怪地'],
  // Such a form only orders the senses of its base, unless it is a verb itself.
  ['wives', 'wife / n. 妻子|老婆 / vt. 娶'],
  ['called', 'call / v. 叫|喊|打电话 / n. 电话'],
  ['found', 'found / v. 创立|找到'],
  ['Russians', 'Russian / n. 俄罗斯人|俄语 / adj. 俄罗斯的'],
  // Capitals make names.
  ['smith', 'smith / n. 铁匠|史密斯'],
  ['Smith', 'Smith / n. 史密斯|铁匠'],
  ['Marching', 'march / v. 行进 / n. 行军|三月'],
  ['monday', 'Monday / n. 星期一|周一'],
  ['aids', 'aid / n. 援助|艾滋病'],
])('"%s" means %j', (written, meaning) => {
  expect(read(written)).toBe(meaning)
})

// A sentence reorders what the entries offer but adds nothing: "aid" after "cannot" is a verb, yet
// its only group stays the noun. It can also reorder senses within a group, as 俄语 leads after
// "speaks" and 俄罗斯人 in "The Russian won", and change the headword: "They found a school" leads to
// find, "wished to found" to found.
test.each([
  ['look', 'She gave him a look.', 'look / n. 目光 / v. 看；瞧|显得|看起来'],
  ['look', 'Look, they look at a look!', 'look / v. 看；瞧|显得|看起来 / n. 目光'],
  ['answer', 'I cannot answer you.', 'answer / v. 回答 / n. 答案'],
  ['aid', 'I cannot aid you.', 'aid / n. 援助'],
  ['call', '“It’s a long call,” said he.', 'call / n. 电话 / v. 打电话|叫'],
  ['grave', 'He had a grave face.', 'grave / adj. 严重的 / n. 坟墓'],
  ['grave', 'The grave was open.', 'grave / n. 坟墓 / adj. 严重的'],
  ['grave', 'He looked very grave.', 'grave / adj. 严重的 / n. 坟墓'],
  ['stable', 'They ran to the stable.', 'stable / n. 马厩 / adj. 稳定的'],
  ['whisper', 'He spoke in a whisper.', 'whisper / n. 传言 / v. 低语'],
  ['look', 'Of her look I say no more.', 'look / n. 目光 / v. 看；瞧|显得|看起来'],
  ['look', 'He had a curious look.', 'look / n. 目光 / v. 看；瞧|显得|看起来'],
  ['looks', 'Such looks kill.', 'look / n. 目光 / v. 看；瞧|显得|看起来'],
  ['looks', 'These looks kill.', 'look / n. 目光 / v. 看；瞧|显得|看起来'],
  ['look', 'Take another look.', 'look / n. 目光 / v. 看；瞧|显得|看起来'],
  ['answer', 'They can hardly answer.', 'answer / v. 回答 / n. 答案'],
  ['answer', 'Go down and answer the door.', 'answer / v. 回答 / n. 答案'],
  ['answer', 'Answer me!', 'answer / v. 回答 / n. 答案'],
  ['answer', 'Answer them!', 'answer / v. 回答 / n. 答案'],
  ['answer', 'Answer the door.', 'answer / v. 回答 / n. 答案'],
  ['call', 'He let the boy call.', 'call / v. 打电话|叫 / n. 电话'],
  ['call', 'He heard the shrill call.', 'call / n. 电话 / v. 打电话|叫'],
  ['close', 'He sat close to her.', 'close / adv. 靠近 / v. 关'],
  ['close', 'She sits close to her.', 'close / adv. 靠近 / v. 关'],
  ['close', 'The doors close behind her.', 'close / v. 关 / adv. 靠近'],
  ['like', 'I should like to go.', 'like / v. 喜欢 / prep. 像'],
  ['like', 'She looked like him.', 'like / prep. 像 / v. 喜欢'],
  ['Russian', 'He speaks Russian.', 'Russian / n. 俄语|俄罗斯人 / adj. 俄罗斯的'],
  ['Russian', 'He speaks Russian and Dutch.', 'Russian / n. 俄语|俄罗斯人 / adj. 俄罗斯的'],
  ['Russian', 'The Russian won.', 'Russian / n. 俄罗斯人|俄语 / adj. 俄罗斯的'],
  ['Russian', 'A Russian ship won.', 'Russian / adj. 俄罗斯的 / n. 俄语|俄罗斯人'],
  // An adjective can't stand between "the" and a verb.
  ['general', 'The general continued.', 'general / n. 将军 / adj. 总的'],
  ['general', 'The general continued neglect.', 'general / adj. 总的 / n. 将军'],
  ['general', 'Views on the general differ.', 'general / n. 将军 / adj. 总的'],
  ['stable', 'He held a stable axe.', 'stable / adj. 稳定的 / n. 马厩'],
  ['strange', 'A strange tempered, kind man.', 'strange / adj. 奇怪的 / adv. 奇怪地 / n. 怪事'],
  // Of two places, the one that tells more counts.
  ['swing', 'She saw a swing, and the swing broke.', 'swing / n. 秋千 / v. 摇摆'],
  ['opening', 'After opening a door he stopped.', 'open / v. 打开 / n. 开口'],
  ['opening', 'They saw an opening on the left.', 'opening / n. 开口 / v. 打开'],
  // The card teaches the word that the first sense belongs to.
  ['composed', 'She had composed it for him.', 'compose / v. 作曲|组成 / adj. 镇静的'],
  ['thought', 'The captain’s thought was another.', 'thought / n. 想法 / v. 想'],
  ['found', 'They found a school.', 'find / v. 找到|创立'],
  ['found', 'They wished to found a school.', 'found / v. 创立|找到'],
  ['thought', 'It was a happy thought.', 'thought / n. 想法 / v. 想'],
  ['composed', 'She composed herself.', 'compose / v. 作曲|组成 / adj. 镇静的'],
])('"%s" in %j means %j', (written, sentence, meaning) => {
  // Passing undefined lets the form default to the written word in lower case.
  expect(read(written, undefined, sentence)).toBe(meaning)
})

test('a possessive names a thing or person', () => {
  // The form is given by hand because the default would keep the ’s. The entry has its adjective
  // first, so the noun can lead here only because of the possessive.
  expect(read('general’s', 'general')).toBe('general / n. 将军 / adj. 总的')
})

test('a word that only its capital tells from another comes first, and the other one is not lost', () => {
  // These two can't come from the table above, where both would share one lower-case key.
  const allEntries = [
    { headword: 'Polish', entry: { t: 'adj. 波兰的' } },
    { headword: 'polish', entry: { t: 'v. 擦亮' } },
  ]
  // Returns the headword, then the parts of speech of all groups, then those of formGroups alone,
  // to show what each list leaves out.
  const meaningOf = (written: string, found: typeof allEntries) => {
    const { headword, groups, formGroups } = wordMeaning(written, { allEntries: found })!
    return [headword, ...[groups, formGroups].map((all) => all.map(({ pos }) => pos).join(' '))]
  }
  // The capitalised word keeps the verb of "polish" behind its own adjective, but formGroups holds
  // the adjective only.
  expect(meaningOf('Polish', allEntries)).toEqual(['Polish', 'adj. v.', 'adj.'])
  // The lower-case word does not bring in the adjective of "Polish", although that entry was found
  // too.
  expect(meaningOf('polish', allEntries.toReversed())).toEqual(['polish', 'v.', 'v.'])
})

test('an example stays with its sense', () => {
  // The entry puts the noun first and its only example belongs to the noun, while "gravest" moves
  // the adjective to the front. An example tied to a position instead of a sense would end up with
  // 严重的.
  const entry = { t: 'n. 坟墓\nadj. 严重的', x: [{ pos: 'n.', en: 'His grave.' }] }
  const allEntries = [{ headword: 'grave', entry }]
  // The {} matches any object, so the first line asks only for one example slot beside the
  // adjective's one sense.
  expect(wordMeaning('gravest', { allEntries })?.groups).toMatchObject([
    { pos: 'adj.', examples: [{}] },
    { pos: 'n.', examples: [{ en: 'His grave.' }] },
  ])
})
