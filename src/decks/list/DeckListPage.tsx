/*
 * Shows the root decks one group at a time and offers the actions on them. The chosen group and
 * the expanded row live in the history entry's state, while the open menu or dialog is component
 * state and is lost on leaving. Deck data comes from live queries, so the handlers here write to
 * the database or navigate and don't update the rows themselves.
 */
import { type CSSProperties, useState } from 'react'
import { useLocation } from 'react-router-dom'
import {
  type Deck,
  deleteDeck,
  getAllShelfEntries,
  isSwitchableDeck,
  setActiveWordbookId,
} from '../../db/database'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { Button, IconButton } from '../../ui/controls/Button'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { Icon } from '../../ui/icons/Icon'
import type { MenuAnchor } from '../../ui/overlays/Menu'
import { type ToastOptions, useToast } from '../../ui/overlays/useToast'
import { DeckListSkeleton } from '../../ui/skeletons/cards'
import { SkeletonGate } from '../../ui/skeletons/SkeletonGate'
import { NewWordbookForm } from '../../words/wordbook/NewWordbookForm'
import { ApkgImportDialog } from '../pack/ApkgImportDialog'
import { DeckGroupNote } from './DeckGroupNote'
import { DeckListRow } from './DeckListRow'
import { DeckRowMenu } from './DeckRowMenu'
import {
  DECK_GROUP_TABS,
  type DeckGroup,
  type DeckGroups,
  firstFilledGroup,
  groupDecks,
} from './deckGroups'
import { ImportProgressButton } from './ImportProgressButton'
import { RenameWordbookDialog } from './RenameWordbookDialog'
import { useDecks } from './useDecks'
import './deckList.css'

/**
 * One value for all overlays, so at most one is open: choosing rename in the menu replaces the
 * menu with the dialog. The deck is the object from the moment of opening.
 */
type Overlay =
  | { kind: 'menu'; deck: Deck; anchor: MenuAnchor }
  | { kind: 'rename'; deck: Deck }
  | { kind: 'newWordbook' | 'import' }

/** What the user sees of the list. The history entry keeps it for the way back from a deck. */
interface ListView {
  /** Unset until the user chooses one. */
  group?: DeckGroup
  /**
   * A single id, so expanding one row collapses another.
   */
  expandedId?: number
}

/**
 * Passed along when opening a deck or its add-words page, to tell that page it was reached from
 * this list.
 */
const FROM_DECKS = { state: { from: ROUTES.decks } }

/** The root decks in three groups: those of books, imported packs and the user's wordbooks. */
export function DeckListPage() {
  const { decks, tree, cardCounts, ready, activeWordbook } = useDecks()
  // Undefined until the shelf has been read; rows then get no cover URL, and the list doesn't wait
  // for it.
  const covers = useLiveStoreQuery(readCoversByTitle, [], undefined)
  const { state } = useLocation()
  const [overlay, setOverlay] = useState<Overlay | null>(null)
  const closeOverlay = () => setOverlay(null)
  const { notify, switchTo, remove } = useDeckActions()
  const groups = groupDecks(tree)
  // Until a group is chosen, the default is worked out again on each render and can move as decks
  // arrive. Expanding a row alone doesn't fix the group.
  const { group = firstFilledGroup(groups), expandedId }: ListView = state?.view ?? {}
  useHardwareBack(ROUTES.flashcardHome, () => {
    // Back first collapses an expanded row. The id outlives a change of tab, so it is looked up in
    // the group on screen; otherwise a row hidden in another group would use up the press.
    if (!groups[group].some(({ deck }) => deck.id === expandedId)) return false
    changeView({ expandedId: undefined })
    return true
  })

  function changeView(change: ListView) {
    // Merging keeps the fields that aren't named, so choosing a group leaves expandedId alone. An
    // explicit undefined does overwrite: { expandedId: 7 } changed by { expandedId: undefined }
    // ends up collapsed.
    const view = { ...state?.view, ...change }
    // Replacing the entry keeps tab changes and expansions from piling up as steps to go back
    // through. The rest of the state is carried over, since navigation would otherwise drop it.
    navigateTo(ROUTES.decks, { replace: true, state: { ...state, view } })
  }

  const openDeck = (deckId: number) => navigateTo(ROUTES.deck(deckId), FROM_DECKS)

  function menuOf(deck: Deck, anchor: MenuAnchor) {
    // For other sources this is false, and spreading false adds no props, so the menu gets neither
    // handler.
    const wordbookActions = deck.source === 'custom' && {
      onAddWords: () => navigateTo(ROUTES.addWords(deck.id), FROM_DECKS),
      onRename: () => setOverlay({ kind: 'rename', deck }),
    }
    return (
      <DeckRowMenu
        anchor={anchor}
        isActiveDeck={deck.id === activeWordbook?.id}
        onViewCards={() => openDeck(deck.id)}
        onSwitch={isSwitchableDeck(deck) ? () => switchTo(deck) : undefined}
        onDelete={() => remove(deck)}
        onClose={closeOverlay}
        {...wordbookActions}
      />
    )
  }

  return (
    <div className="page">
      <SubPageHeader title="我的牌组" onBack={() => goBackTo(ROUTES.flashcardHome)}>
        {activeWordbook && (
          <Button variant="plain" small onClick={() => switchTo(null)}>
            全部书籍
          </Button>
        )}
        <ImportProgressButton />
      </SubPageHeader>
      <DeckGroupTabs groups={groups} current={group} onChoose={(group) => changeView({ group })} />
      <SkeletonGate route ready={ready} className="page-gate" skeleton={<DeckListSkeleton />}>
        <main className="page-body">
          <div className="page-column deck-list">
            {ready && (
              <DeckGroupNote
                group={group}
                hasRows={groups[group].length > 0}
                hasDecks={decks.length > 0}
              />
            )}
            <ul>
              {groups[group].map((root) => {
                const { deck } = root
                // Pressing an expanded row sends undefined instead of its id, which collapses it.
                const expanded = deck.id === expandedId
                return (
                  <DeckListRow
                    key={deck.id}
                    root={root}
                    cardCounts={cardCounts}
                    coverUrl={group === 'book' ? covers?.get(deck.name) : undefined}
                    isExpandable={group === 'import' && root.children.length > 0}
                    expanded={expanded}
                    onToggleExpand={() =>
                      changeView({ expandedId: expanded ? undefined : deck.id })
                    }
                    onOpen={openDeck}
                    onMenu={(anchor) => setOverlay({ kind: 'menu', deck, anchor })}
                  />
                )
              })}
            </ul>
          </div>
        </main>
      </SkeletonGate>
      {ready && group !== 'book' && (
        <IconButton
          className="deck-list-add"
          icon={group === 'custom' ? 'plus' : 'import'}
          label={group === 'custom' ? '新建词书' : '导入卡包'}
          onClick={() => setOverlay({ kind: group === 'custom' ? 'newWordbook' : 'import' })}
        />
      )}

      {overlay?.kind === 'menu' && menuOf(overlay.deck, overlay.anchor)}
      {overlay?.kind === 'rename' && (
        <RenameWordbookDialog
          deck={overlay.deck}
          onRenamed={(name) => notify(`已重命名为「${name}」`)}
          onClose={closeOverlay}
        />
      )}
      <NewWordbookForm
        open={overlay?.kind === 'newWordbook'}
        onCreated={({ name }) => notify(`已创建「${name}」`)}
        onClose={closeOverlay}
      />
      <ApkgImportDialog open={overlay?.kind === 'import'} onClose={closeOverlay} />
    </div>
  )
}

interface DeckGroupTabsProps {
  groups: DeckGroups
  current: DeckGroup
  onChoose: (group: DeckGroup) => void
}

/**
 * Stateless: the choice comes in as a prop and goes out through onChoose, which the page turns
 * into a history state change. The number on each button counts root decks, not their children.
 */
function DeckGroupTabs({ groups, current, onChoose }: DeckGroupTabsProps) {
  // The stylesheet reads this position as --thumb-index, so it relies on the buttons being
  // rendered in the order of DECK_GROUP_TABS.
  const index = DECK_GROUP_TABS.findIndex(({ key }) => key === current)
  return (
    <div className="column deck-groups">
      <fieldset
        className="segmented"
        aria-label="牌组分类"
        style={{ '--thumb-index': index } as CSSProperties}
      >
        {DECK_GROUP_TABS.map(({ key, title, icon }) => (
          <button
            key={key}
            type="button"
            aria-pressed={key === current}
            onClick={() => onChoose(key)}
          >
            <Icon name={icon} size={16} />
            {title}
            <small className="num">{groups[key].length}</small>
          </button>
        ))}
      </fieldset>
    </div>
  )
}

/** The list's writes, each reported once it has succeeded or failed. */
function useDeckActions() {
  const toast = useToast()
  const notify = (message: string, tone?: ToastOptions['tone']) =>
    toast.show(message, { anchor: 'center', tone })
  // Takes the message first and returns the rejection handler. That handler logs the error, shows
  // the message and returns normally, so the promises of switchTo and remove resolve even after a
  // failed write.
  const reportFailure = (message: string) => (error: unknown) => {
    console.error('[DeckListPage]', error)
    notify(message, 'error')
  }
  return {
    notify,
    // Null clears the active wordbook, which means studying all books. The failure handler is the
    // second argument of then, so it answers only for the write and not for an error thrown while
    // showing the success message.
    switchTo: (wordbook: Deck | null) =>
      setActiveWordbookId(wordbook?.id ?? null).then(
        () => notify(wordbook ? `已切换到「${wordbook.name}」` : '已切回全部书籍'),
        reportFailure('切换失败，请重试'),
      ),
    remove: (deck: Deck) => deleteDeck(deck.id).catch(reportFailure('删除失败，请重试')),
  }
}

async function readCoversByTitle(): Promise<Map<string, string>> {
  // Books are matched to decks by title alone. When two entries share a title, the later one in
  // the list supplies the cover.
  return new Map((await getAllShelfEntries()).map(({ title, cover }) => [title, cover]))
}
