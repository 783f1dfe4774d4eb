import type { Context } from 'hono'
import { z } from 'zod'
import { splitSentences } from '../../src/ai/grammar/splitSentences'
import { lemmaCandidates } from '../../src/dictionary/lemmaCandidates'
import { readBody } from './aiAccess'
import { badModelOutput } from './aiRefusal'
import { askModelForJson, type ModelSettings } from './model'
import {
  buildQuiz,
  MOST_TARGET_WORDS,
  QUESTION_FORM,
  questionsSchema,
  STORY_TIMEOUT_MS,
  targetWordSchema,
} from './storyQuiz'

const PROMPT_VERSION = 1

const INSTRUCTIONS = `You write an original short text in English for a Chinese learner, and a quiz about it.
The text is about "topic" (which may be a book's title: then write something new in its spirit, and quote nothing). It has about "length" words, in natural paragraphs without a title or markup. Each of the target "words" occurs from "minOccur" to "maxOccur" times, in any inflection, where the context shows its meaning. All other words are among the "freqWindow" most frequent of English.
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

const answerSchema = z.object({
  paragraphs: z.array(z.string().trim()),
  questions: questionsSchema,
})

export async function answerStory(c: Context, model: ModelSettings): Promise<Response> {
  const { topicLabel, dateKey, ...input } = await readBody(c, requestSchema)
  const { topic, words, minOccur } = input
  const { paragraphs, questions } = await askModelForJson(
    model,
    {
      name: 'story',
      instructions: INSTRUCTIONS,
      input,
      timeoutMs: STORY_TIMEOUT_MS,
      signal: c.req.raw.signal,
    },
    answerSchema,
  )
  const sentences = paragraphs.flatMap(splitSentences)
  const uses = words.map((word) => ({ word, ...findUses(word, sentences) }))
  if (uses.every(({ hits }) => hits === 0)) throw badModelOutput()

  const { quiz, quizStatus } = buildQuiz(words, questions)
  return c.json({
    promptVersion: PROMPT_VERSION,
    topic,
    topicLabel,
    dateKey,
    body: paragraphs.filter(Boolean).join('\n\n'),
    words,
    hits: Object.fromEntries(uses.map(({ word, hits }) => [word, hits])),
    positions: Object.fromEntries(uses.map(({ word, positions }) => [word, positions])),
    missed: uses.filter(({ hits }) => hits < minOccur).map(({ word, hits }) => ({ word, hits })),
    quiz,
    quizStatus,
  })
}

/** Counted from the text, inflections included: a model cannot count. */
function findUses(word: string, sentences: string[]): { hits: number; positions: string[] } {
  const token = /['-]/.test(word) ? /[a-z]+(?:['-][a-z]+)*/g : /[a-z]+/g
  const counts = sentences.map((sentence) => {
    const tokens = sentence.toLowerCase().replaceAll('’', "'").match(token) ?? []
    return tokens.filter((form) => form === word || lemmaCandidates(form).includes(word)).length
  })
  return {
    hits: counts.reduce((sum, count) => sum + count, 0),
    positions: sentences.filter((_, at) => counts[at]),
  }
}
