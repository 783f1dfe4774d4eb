/*
 * Turns a learner's target words and their sentences into a multiple-choice quiz written by a
 * model. The request is checked first and sent on with fixed instructions. The answer then passes
 * through a schema that replaces malformed questions with null, and what remains is matched to the
 * requested words. A quiz that covers some of the words is still returned, with the rest listed as
 * failed; an empty one becomes a refusal.
 */
import type { Context } from 'hono'
import { z } from 'zod'
import { lemmaCandidates } from '../../src/dictionary/lemmaCandidates'
import { containsHan } from '../../src/utils/text/containsHan'
import { shuffled } from '../../src/vocab/random'
import { readBody } from './aiAccess'
import { AiRefusal } from './aiRefusal'
import { askModel, type ModelSettings } from './model'
import { readModelJson } from './modelJson'

export const STORY_TIMEOUT_MS = 85_000
export const MOST_TARGET_WORDS = 30
/**
 * The prompt in QUESTION_FORM says "three" in words, so the two have to change together.
 */
const WRONG_OPTIONS = 3
/**
 * Used for the request and for the model's answer alike, so that buildQuiz can compare words with
 * ===. Trimming comes before the length check: " Tide " becomes "tide", and a string of blanks is
 * refused.
 */
export const targetWordSchema = z.string().trim().toLowerCase().min(1).max(64)

export const QUESTION_FORM = `A question is {"word", "right", "wrong"}. "word" is the target word as given. "right" is its meaning in its sentence; "wrong" is a list of three plausible meanings that it does not have there, of the same part of speech and length. Each meaning is {"en", "zh"}: a plain English definition of at most ten words that avoids the word itself, and the same in a few characters of Simplified Chinese. Only one option may fit the sentence, and the right one is not the longest. When the sentence lacks the word, ask for its usual meaning.`

const INSTRUCTIONS = `You write a vocabulary quiz for a Chinese learner of English. The input lists target words, each with the sentence in which the learner met it.
Answer with one JSON object and nothing else: {"questions": [one question for each word]}.
${QUESTION_FORM}`

const requestSchema = z.object({
  words: z
    .array(z.object({ word: targetWordSchema, sentence: z.string().max(600) }))
    .min(1)
    .max(MOST_TARGET_WORDS),
})

const meaningSchema = z.object({
  en: z.string().trim().min(1),
  zh: z.string().trim().refine(containsHan),
})

const questionSchema = z
  .object({
    word: targetWordSchema,
    right: meaningSchema,
    wrong: z.array(meaningSchema.nullable().catch(null)),
  })
  .transform(({ word, right, wrong }) => {
    // Keyed by the English text, so options that read the same count once. With the right meaning
    // "b" and the wrong ones "a", "b", "a", "c", only "a" and "c" are left, and the question fails
    // the length check below.
    const others = new Map(wrong.flatMap((meaning) => (meaning ? [[meaning.en, meaning]] : [])))
    others.delete(right.en)
    return { word, right, wrong: [...others.values()].slice(0, WRONG_OPTIONS) }
  })
  .refine(({ wrong }) => wrong.length === WRONG_OPTIONS)

/** One bad question doesn't spoil the others. */
export const questionsSchema = z.array(questionSchema.nullable().catch(null)).catch([])

type Questions = z.infer<typeof questionsSchema>

export async function answerStoryQuiz(c: Context, model: ModelSettings): Promise<Response> {
  const { words } = await readBody(c, requestSchema)
  const result = await askModel(
    model,
    {
      name: 'quiz',
      instructions: INSTRUCTIONS,
      input: { words },
      deadline: AbortSignal.timeout(STORY_TIMEOUT_MS),
      signal: c.req.raw.signal,
    },
    (answer) => {
      // An answer of the wrong shape ends as an empty list, so every word counts as failed instead
      // of the parse throwing.
      const { data } = z.object({ questions: questionsSchema }).safeParse(readModelJson(answer))
      return buildQuiz(
        words.map(({ word }) => word),
        data?.questions ?? [],
      )
    },
    ({ quiz }) => (quiz.length > 0 ? 0 : 1),
  )
  if (result.quiz.length === 0) throw new AiRefusal(502, 'QUIZ_FAILED', '题目生成失败，请重试')
  return c.json(result)
}

/** The options are shuffled here, since a model has its favourite place for the right one. */
export function buildQuiz(words: string[], questions: Questions) {
  // An exact match anywhere in the list goes before a match by lemma, which serves a model that
  // answered for an inflected form. The item carries the requested word, not the model's spelling.
  const quiz = words.flatMap((word) => {
    const question =
      questions.find((asked) => asked?.word === word) ??
      questions.find((asked) => asked && lemmaCandidates(asked.word).includes(word))
    if (!question) return []
    const options = shuffled([question.right, ...question.wrong], Math.random)
    // indexOf looks for the very object, not for equal text.
    return { word, options, correctIndex: options.indexOf(question.right) }
  })
  // Of three words with two questions, one is listed here and the status is "partial"; with no
  // question at all it is "failed".
  const failed = words.filter((word) => !quiz.some((item) => item.word === word))
  const incomplete = quiz.length > 0 ? 'partial' : 'failed'
  return { quiz, quizStatus: failed.length === 0 ? 'ready' : incomplete, failed }
}
