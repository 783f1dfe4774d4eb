import type { Context } from 'hono'
import { z } from 'zod'
import { shuffled } from '../../src/vocab/random'
import { readBody } from './aiAccess'
import { AiRefusal } from './aiRefusal'
import { askModelForJson, type ModelSettings } from './model'

export const STORY_TIMEOUT_MS = 85_000
export const MOST_TARGET_WORDS = 30
export const targetWordSchema = z.string().trim().toLowerCase().min(1).max(64)

export const QUESTION_FORM = `A question is {"word", "right", "wrong"}. "word" is the target word as given. "right" is its meaning in its sentence; "wrong" is a list of three plausible meanings that it does not have there, of the same part of speech and length. Each meaning is {"en", "zh"}: a plain English definition of at most ten words that avoids the word itself, and the same in a few characters of Simplified Chinese.`

const INSTRUCTIONS = `You write a vocabulary quiz for a Chinese learner of English. The input lists target words, each with the sentence in which the learner met it.
Answer with one JSON object and nothing else: {"questions": [one question for each word]}.
${QUESTION_FORM}`

const requestSchema = z.object({
  words: z
    .array(z.object({ word: targetWordSchema, sentence: z.string().max(600) }))
    .min(1)
    .max(MOST_TARGET_WORDS),
})

const meaningSchema = z.object({ en: z.string().trim().min(1), zh: z.string().trim().min(1) })

const questionSchema = z
  .object({ word: targetWordSchema, right: meaningSchema, wrong: z.array(meaningSchema).length(3) })
  .refine(({ right, wrong }) => new Set([right, ...wrong].map(({ en }) => en)).size === 4)

/** One bad question doesn't spoil the others. */
export const questionsSchema = z.array(questionSchema.nullable().catch(null)).catch([])

export async function answerStoryQuiz(c: Context, model: ModelSettings): Promise<Response> {
  const { words } = await readBody(c, requestSchema)
  const { questions } = await askModelForJson(
    model,
    {
      name: 'quiz',
      instructions: INSTRUCTIONS,
      input: { words },
      timeoutMs: STORY_TIMEOUT_MS,
      signal: c.req.raw.signal,
    },
    z.object({ questions: questionsSchema }).catch({ questions: [] }),
  )
  const result = buildQuiz(
    words.map(({ word }) => word),
    questions,
  )
  if (result.quiz.length === 0) throw new AiRefusal(502, 'QUIZ_FAILED', '题目生成失败，请重试')
  return c.json(result)
}

/** The options are shuffled here, since a model has its favourite place for the right one. */
export function buildQuiz(words: string[], questions: z.infer<typeof questionsSchema>) {
  const quiz = words.flatMap((word) => {
    const question = questions.find((candidate) => candidate?.word === word)
    if (!question) return []
    const options = shuffled([question.right, ...question.wrong], Math.random)
    return { word, options, correctIndex: options.indexOf(question.right) }
  })
  const failed = words.filter((word) => !quiz.some((item) => item.word === word))
  const incomplete = quiz.length > 0 ? 'partial' : 'failed'
  return { quiz, quizStatus: failed.length === 0 ? 'ready' : incomplete, failed }
}
