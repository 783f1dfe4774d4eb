/*
 * Runs the vocabulary lab as a state machine with four views. Starting a quiz or giving an answer
 * yields the next step from labQuiz, which becomes the state as it is, until a step carries the
 * finished record to the result view. From there the record can be saved, or its items looked at
 * and left again.
 */
import { useState } from 'react'
import { useLoaded } from '../ui/useLoaded'
import { LabDetail } from './LabDetail'
import { LabHome } from './LabHome'
import { LabQuestionView } from './LabQuestionView'
import { LabResult } from './LabResult'
import { saveLabSession } from './labHistory'
import { answerLabQuizItem, type LabStep, loadLabData, startLabQuiz } from './labQuiz'
import type { LabRecord } from './labRecord'
import './vocabLab.css'

type LabState = LabStep | { view: 'home' } | { view: 'detail'; record: LabRecord }

/** The app's vocabulary test for developers: one set of answers, two estimators side by side. */
export function VocabLab() {
  const { value: data } = useLoaded(loadLabData, 'lab')
  const [state, setState] = useState<LabState>({ view: 'home' })

  // Falsy until the data has loaded, so neither the home view nor the result view gets a start
  // action before then.
  const start = data && (() => setState(startLabQuiz(data)))
  const showResult = (record: LabRecord) => setState({ view: 'result', record })
  const save = (record: LabRecord) => {
    // Stored before the view changes, so a write that throws leaves the result on screen.
    saveLabSession(record)
    setState({ view: 'home' })
  }

  // The key remounts the page when the view changes, but not from one question to the next.
  return (
    <main key={state.view} className="lab column">
      {state.view === 'home' && <LabHome data={data} onStart={start} onOpen={showResult} />}
      {state.view === 'quiz' && (
        <LabQuestionView
          question={state.question}
          onAnswer={(answer) => setState(answerLabQuizItem(state.quiz, state.question, answer))}
        />
      )}
      {state.view === 'result' && (
        <LabResult
          record={state.record}
          onSave={() => save(state.record)}
          onAgain={start}
          onDetail={() => setState({ view: 'detail', record: state.record })}
        />
      )}
      {state.view === 'detail' && (
        <LabDetail items={state.record.items} onBack={() => showResult(state.record)} />
      )}
    </main>
  )
}
