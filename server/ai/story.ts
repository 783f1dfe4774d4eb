/*
 * Has the model write a short text around the target words, with a quiz, and measures the result
 * itself. `readStory` turns an answer into paragraphs, sentences and the uses of each word, and
 * its `missed` and `isShort` tell `askModel` whether to ask again and which answer to keep. The
 * quiz is built only from the answer that was chosen.
 */
import type { Context } from 'hono'
import { z } from 'zod'
import { splitSentences } from '../../src/ai/grammar/splitSentences'
import { countWords } from '../../src/ai/parse/selectionKind'
import { lemmaCandidates } from '../../src/dictionary/lemmaCandidates'
import { isRecord } from '../../src/utils/json'
import { readBody } from './aiAccess'
import { askModel, type ModelSettings } from './model'
import { readModelJson } from './modelJson'
import {
  buildQuiz,
  MOST_TARGET_WORDS,
  QUESTION_FORM,
  questionsSchema,
  STORY_TIMEOUT_MS,
  targetWordSchema,
} from './storyQuiz'

const PROMPT_VERSION = 1

/** A shorter text than this share of the wanted length is worth a second try. */
const SHORTEST_SHARE = 0.6

/**
 * The quoted names are keys of the `input` that `answerStory` sends, so a key renamed there must
 * be renamed here too.
 */
const INSTRUCTIONS = `You write an original short text in English for a Chinese learner, and a quiz about it.
The text is about "topic" (which may be a book's title: then write something new in its spirit, and quote nothing). It has about "length" words, in natural paragraphs without a title or markup, and is for a reader who knows about "knownWords" English words. Each of the target "words" occurs from "minOccur" to "maxOccur" times, in any inflection, where the context shows its meaning. Inside the text use curly quotes only. Before you finish, check that every target word is there.
Answer with one JSON object and nothing else: {"paragraphs": [texts], "questions": [one question for each target word, about its first sentence]}.
${QUESTION_FORM}`

const requestSchema = z.object({
  topic: z.string().trim().min(1),
  topicLabel: z.string().default(''),
  words: z.array(targetWordSchema).min(1).max(MOST_TARGET_WORDS),
  minOccur: z.int().min(0),
  maxOccur: z.int().min(1),
  freqWindow: z.int().min(0),
  length: z.int().min(1).max(2000),
  dateKey: z.string().optional(),
})

/**
 * A single string is split at blank lines into the same list. Trimming can leave empty paragraphs,
 * which `readStory` drops from the body.
 */
const answerSchema = z.object({
  paragraphs: z
    .union([z.array(z.string()), z.string().transform((text) => text.split(/\n\s*\n/))])
    // Some models set the target words in bold.
    .transform((paragraphs) => paragraphs.map((text) => text.replaceAll('**', '').trim())),
  questions: questionsSchema,
})

export async function answerStory(c: Context, model: ModelSettings): Promise<Response> {
  // `topicLabel` and `dateKey` are only handed back to the app; the model sees the rest, with
  // `freqWindow` under the name `knownWords`.
  const { topicLabel, dateKey, freqWindow, ...input } = await readBody(c, requestSchema)
  const { topic, words } = input
  // A short text weighs as much as the largest possible number of missed words, so it never counts
  // as better than one of sufficient length. On a tie the first answer stays.
  const { questions, ...story } = await askModel(
    model,
    {
      name: 'story',
      instructions: INSTRUCTIONS,
      input: { ...input, knownWords: freqWindow },
      deadline: AbortSignal.timeout(STORY_TIMEOUT_MS),
      signal: c.req.raw.signal,
    },
    (answer) => readStory(answer, input),
    ({ missed, isShort }) => missed.length + (isShort ? MOST_TARGET_WORDS : 0),
  )
  const { quiz, quizStatus } = buildQuiz(words, questions)
  return c.json({
    promptVersion: PROMPT_VERSION,
    topic,
    topicLabel,
    dateKey,
    words,
    body: story.body,
    hits: story.hits,
    positions: story.positions,
    missed: story.missed,
    quiz,
    quizStatus,
  })
}

/** Undefined for a text without any of the target words. */
export function readStory(
  answer: string,
  { words, minOccur, length }: Pick<z.infer<typeof requestSchema>, 'words' | 'minOccur' | 'length'>,
) {
  const fields = readModelJson(answer)
  // The prose is a fallback: `paragraphs` from the JSON overwrite it, but an answer whose JSON
  // holds only `questions` keeps the text written before it.
  const { success, data } = answerSchema.safeParse({
    paragraphs: readProse(answer),
    ...(isRecord(fields) && fields),
  })
  if (!success) return undefined
  const sentences = data.paragraphs.flatMap(splitSentences)
  const uses = words.map((word) => ({ word, ...findUses(word, sentences) }))
  // Without a result here `askModel` tries again, even when `minOccur` is 0 and no word could
  // count as missed.
  if (uses.every(({ hits }) => hits === 0)) return undefined
  const body = data.paragraphs.filter(Boolean).join('\n\n')
  // With a `length` of 200, a body under 120 words is short.
  return {
    body,
    isShort: countWords(body) < length * SHORTEST_SHARE,
    hits: Object.fromEntries(uses.map(({ word, hits }) => [word, hits])),
    positions: Object.fromEntries(uses.map(({ word, positions }) => [word, positions])),
    missed: uses.filter(({ hits }) => hits < minOccur).map(({ word, hits }) => ({ word, hits })),
    questions: data.questions,
  }
}

/** The text of a model that gives it as it is: without title and announcement, up to the questions. */
function readProse(answer: string): string[] {
  // Cuts at the first brace or at a heading such as "Quiz:". A line with a full stop, as in
  // "Questions came to her mind.", is prose and stays.
  const [text = ''] = answer.split(/\{|^\W*(?:questions?|quiz|vocabulary)\b[^.!?\n]*$/im)
  // Only paragraphs that end like a sentence are kept, which drops a title or "Here is the
  // story:".
  return text.split(/\n\s*\n/).filter((paragraph) => /[.!?…]["”’*\s]*$/.test(paragraph))
}

/** Counted from the text, inflections included: a model cannot count. */
function findUses(word: string, sentences: string[]): { hits: number; positions: string[] } {
  // A word with a hyphen or apostrophe needs tokens that keep those marks. For other words
  // "well-known" falls into two tokens, so that "known" is found in it.
  const token = /['-]/.test(word) ? /[a-z]+(?:['-][a-z]+)*/g : /[a-z]+/g
  const counts = sentences.map((sentence) => {
    // The text is lower-cased and its apostrophes straightened, but `word` is compared as it
    // stands.
    const tokens = sentence.toLowerCase().replaceAll('’', "'").match(token) ?? []
    return tokens.filter((form) => form === word || lemmaCandidates(form).includes(word)).length
  })
  // `positions` holds the sentences themselves, each once: counts of 2, 0 and 1 give 3 hits and
  // two sentences.
  return {
    hits: counts.reduce((sum, count) => sum + count, 0),
    positions: sentences.filter((_, at) => counts[at]),
  }
}
