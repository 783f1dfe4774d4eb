/*
 * Lays out the search page around `useDictionarySearch`, which owns the query and decides the
 * view. Typing goes to `setQuery`, while submitting the form or picking a listed word goes to
 * `lookUp`; the new `view` then comes back down to `SearchContent`. `view.kind` is also the key of
 * `<main>`, so each change of kind builds the content anew, and the focus has to be looked after
 * when the old content goes.
 */
import { useEffect, useRef } from 'react'
import { stepBack } from '../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { ROUTES } from '../../platform/navigation/routes'
import { pageText } from '../../platform/pageTexts/pageText'
import { usePageTexts } from '../../platform/pageTexts/pageTextStore'
import { Button, IconButton } from '../../ui/controls/Button'
import { StateMessage } from '../../ui/controls/StateMessage'
import { SearchField } from '../../ui/controls/TextField'
import { LookupResult } from './LookupResult'
import { type SearchView, useDictionarySearch } from './useDictionarySearch'
import { RecentSearches, SuggestionList } from './WordLists'
import './dictionarySearch.css'

export function DictionarySearchScreen() {
  const { query, view, setQuery, lookUp, retry } = useDictionarySearch()
  const form = useRef<HTMLFormElement>(null)

  // Without `preventScroll` the browser would pull the page in while it is still sliding.
  const focusField = () => form.current?.querySelector('input')?.focus({ preventScroll: true })
  // Runs before the effect below, so at mount that one finds the field focused and leaves it
  // alone.
  useEffect(focusField, [])
  const content = useRef<HTMLElement>(null)
  // A chosen word takes the focus along when its list goes; in the field it would raise a phone's keyboard.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the content is a new element for each kind
  useEffect(() => {
    // The browser falls back to `body` when the focused element is removed, as a picked row is.
    // Somebody still typing has the focus in the field, so going from 'idle' to 'typing' doesn't
    // interrupt them.
    if (document.activeElement !== document.body) return
    content.current?.focus({ preventScroll: true, focusVisible: false })
  }, [view.kind])

  // Shared by the button in the bar and the hardware back, so both leave the same way.
  const goBack = () => {
    stepBack(ROUTES.flashcardHome)
    return true
  }
  useHardwareBack(ROUTES.flashcardHome, goBack)

  return (
    <div className="page">
      <header className="dict-bar column">
        <h1 className="sr-only">词典查询</h1>
        <IconButton icon="back" label="返回" onClick={goBack} />
        <form
          ref={form}
          onSubmit={(event) => {
            // A plain submit would load the page again and lose the search.
            event.preventDefault()
            // The text goes as typed: the hook trims it and ignores a blank one.
            lookUp(query)
          }}
        >
          <SearchField
            placeholder="英文单词或中文释义"
            value={query}
            onChange={(text) => {
              setQuery(text)
              // Emptying the field by other means than the keyboard may move the focus away; this
              // brings it back for the next word.
              if (!text) focusField()
            }}
          />
        </form>
      </header>
      <main ref={content} key={view.kind} tabIndex={-1} className="page-body">
        <div className="dict-content">
          <SearchContent view={view} query={query} onLookUp={lookUp} onRetry={retry} />
        </div>
      </main>
    </div>
  )
}

interface SearchContentProps {
  view: SearchView
  query: string
  onLookUp: (word: string) => void
  onRetry: () => void
}

/**
 * Turns each kind of view into its content. A failure offers `onRetry`, while every list and the
 * result lead back to `onLookUp`, so a picked word takes the same path as a submitted one.
 */
function SearchContent({ view, query, onLookUp, onRetry }: SearchContentProps) {
  const texts = usePageTexts()
  switch (view.kind) {
    case 'loading':
    case 'lookingUp':
      return (
        <p className="state t-sub muted dict-wait" role="status">
          {view.kind === 'loading' ? '词典加载中…' : '查词中…'}
        </p>
      )
    case 'failed':
      return (
        <StateMessage
          kind="error"
          title={pageText(texts, 'dictionary', 'pronounceFailed', '词典加载失败，请重试')}
        >
          <Button small onClick={onRetry}>
            重试
          </Button>
        </StateMessage>
      )
    case 'result':
      return <LookupResult query={query} {...view} onLookUp={onLookUp} />
    case 'typing': {
      // While matching, the list may still hold the words of the previous query, so their count is
      // held back until the answer is there. Three words then give "匹配 3 个词"; with none, only the
      // label remains, as the list renders nothing.
      const count = view.suggestions.length
      const outcome = count > 0 ? `匹配 ${count} 个词` : '无匹配词'
      return (
        <>
          <p className="group-label" role="status">
            {view.isMatching ? '匹配中…' : outcome}
          </p>
          <SuggestionList suggestions={view.suggestions} onPick={onLookUp} />
        </>
      )
    }
    case 'idle':
      return (
        <>
          <RecentSearches searches={view.recent} onPick={onLookUp} />
          <StateMessage icon="search" title="输入英文单词或中文释义查询" />
        </>
      )
  }
}
