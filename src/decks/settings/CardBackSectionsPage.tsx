/*
 * Shows the sections of a card's back as a sortable list in which a tap hides or shows a section,
 * with a button that resets everything. Order and hidden sections are loaded together into one
 * state value. Dragging, tapping and resetting all go through store, which shows the change at
 * once, saves it in the background and puts the former value back if saving fails.
 */
import { useState } from 'react'
import {
  CARD_BACK_SECTION_LABELS,
  type CardBackSection,
  DEFAULT_CARD_BACK_SECTION_ORDER,
  getCardBackHiddenSections,
  getCardBackSectionOrder,
  setCardBackHiddenSections,
  setCardBackSectionOrder,
} from '../../db/database'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { ResetButton } from '../../ui/controls/ResetButton'
import { Icon } from '../../ui/icons/Icon'
import { useToast } from '../../ui/overlays/useToast'
import { SortableList } from '../../ui/SortableList'
import { SkeletonGate } from '../../ui/skeletons/SkeletonGate'
import { SettingsPageSkeleton } from '../../ui/skeletons/settings'
import { useLoaded } from '../../ui/useLoaded'
import './cardBackSectionsPage.css'

/**
 * Hiding a section doesn't take it out of the order, so it comes back in its old place when shown
 * again.
 */
interface Sections {
  order: CardBackSection[]
  hidden: CardBackSection[]
}

/**
 * Serves both as the target of a reset and as the fallback when the settings cannot be read.
 */
const DEFAULT_SECTIONS: Sections = { order: [...DEFAULT_CARD_BACK_SECTION_ORDER], hidden: [] }

/** Lets the user reorder and hide the sections under a card's back. */
export function CardBackSectionsPage() {
  const { goBack } = useBackTarget()
  const toast = useToast()
  const { value: sections, setValue: setSections } = useLoaded(readSections, 'cardBackSections')
  const [confirmingReset, setConfirmingReset] = useState(false)

  // Takes the complete new state, because both settings are written on every change. The sections
  // used in the catch handler are those of the render that made this call, so they still hold the
  // value from before the change.
  function store({ order, hidden }: Sections) {
    setSections({ order, hidden })
    // Any stored change disarms the reset button, so a warning left open doesn't outlast a drag or
    // a tap.
    setConfirmingReset(false)
    Promise.all([setCardBackSectionOrder(order), setCardBackHiddenSections(hidden)]).catch(() => {
      setSections(sections)
      toast.show('保存失败，请重试', { tone: 'error' })
    })
  }

  // With a and b hidden, toggling a leaves only b, while toggling c gives a, b, c. New arrays are
  // built, so the state that store may have to restore is not altered.
  function toggle({ order, hidden }: Sections, id: CardBackSection) {
    const others = hidden.filter((other) => other !== id)
    store({ order, hidden: hidden.includes(id) ? others : [...others, id] })
  }

  return (
    <div className="page">
      <SubPageHeader title="卡背小节" onBack={goBack} />
      <SkeletonGate
        route
        ready={sections !== undefined}
        skeleton={<SettingsPageSkeleton rows={5} />}
        className="page-gate"
      >
        {sections && (
          <main className="page-body">
            <div className="column card-sections">
              <SortableList
                ids={sections.order}
                onReorder={(order) => store({ ...sections, order })}
                handleLabel={(id) => `拖动调整「${CARD_BACK_SECTION_LABELS[id].label}」的顺序`}
                renderItem={(id) => (
                  <CardBackSectionRow
                    id={id}
                    visible={!sections.hidden.includes(id)}
                    onToggle={() => toggle(sections, id)}
                  />
                )}
              />
              <ResetButton
                armed={confirmingReset}
                warning="会重置全部小节配置"
                onArmedChange={setConfirmingReset}
                onReset={() => store(DEFAULT_SECTIONS)}
              />
            </div>
          </main>
        )}
      </SkeletonGate>
    </div>
  )
}

/**
 * A failed read resolves with the defaults instead of rejecting, so the page still gets a list to
 * show.
 */
function readSections(): Promise<Sections> {
  return Promise.all([getCardBackSectionOrder(), getCardBackHiddenSections()]).then(
    ([order, hidden]) => ({ order, hidden }),
    () => DEFAULT_SECTIONS,
  )
}

interface CardBackSectionRowProps {
  id: CardBackSection
  visible: boolean
  onToggle: () => void
}

/**
 * The whole row is the button. The check mark's attribute is an empty string when visible and
 * undefined otherwise, which makes React leave it out.
 */
function CardBackSectionRow({ id, visible, onToggle }: CardBackSectionRowProps) {
  return (
    <button
      type="button"
      className="card-sections-row t-body"
      aria-pressed={visible}
      onClick={onToggle}
    >
      <span className="check-mark" data-checked={visible ? '' : undefined}>
        <Icon name="check" size={16} />
      </span>
      {CARD_BACK_SECTION_LABELS[id].label}
    </button>
  )
}
