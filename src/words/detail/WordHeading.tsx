import './wordHeading.css'

/** The word that a page or dialog is about, with its phonetic. */
export function WordHeading({ word, phonetic }: { word: string; phonetic?: string }) {
  return (
    <hgroup className="word-heading">
      <h2 lang="en">{word}</h2>
      {phonetic && <p className="phonetic t-sub muted">/{phonetic}/</p>}
    </hgroup>
  )
}
