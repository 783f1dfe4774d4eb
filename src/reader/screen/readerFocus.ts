import { type RefObject, useEffect, useLayoutEffect } from 'react'
import { releaseFocus } from '../../ui/focus'

// Who has the focus on the reading screen: the book while nothing lies over it, else what these hooks
// say. A control that Tab has reached keeps it. The lookup panel takes it as every modal panel does, and
// the classic keys never do. Under an open panel the book is inert, so that Tab passes it over.

/** Gives the book the focus once it shows, and again when what lay over it has gone. */
export function useFocusOnBook(isInView: boolean, focusPage: () => void): void {
  // A layout effect comes ahead of `watchLostFocus`, which would pass the focus on to a neighbour.
  useLayoutEffect(() => {
    const { activeElement } = document
    // For a moment the browser still names a control that has just been put out of reach.
    const isFree = activeElement === document.body || !!activeElement?.closest('[inert]')
    if (isInView && isFree) focusPage()
  }, [isInView, focusPage])
}

/** Hands the keyboard's focus from the rail to the bars, which cover it. */
export function useFocusOnBars(rootRef: RefObject<HTMLElement | null>, areShown: boolean): void {
  useLayoutEffect(() => {
    const root = rootRef.current
    if (!areShown || !root?.querySelector('.chrome-rail:focus-visible')) return
    root.querySelector<HTMLElement>('.chrome-bottom button')?.focus()
  }, [rootRef, areShown])
}

/** Lends the focus to an open panel's scroll area, unless a control that Tab has reached has it. */
export function useFocusInPanel(
  scrollerRef: RefObject<HTMLElement | null>,
  isOpen: boolean,
  contentKey: string,
): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: a click on the bar changes the content
  useLayoutEffect(() => {
    const scroller = scrollerRef.current
    const panel = scroller?.closest('[role="dialog"]')
    const opener = document.activeElement
    if (!isOpen || !scroller) return
    const isPage = opener instanceof HTMLIFrameElement
    const wasClicked = opener === document.body
    // From the book's frame or from nowhere, the keys would turn the page below.
    if (isPage || wasClicked) scroller.focus({ preventScroll: true })
    return () => {
      const active = document.activeElement
      if (!(active instanceof HTMLElement && panel?.contains(active))) return
      // After a click in the panel the scroller has the focus, and Space would press the opener.
      if (!isPage && (wasClicked || active === scroller)) releaseFocus(active)
      else if (opener instanceof HTMLElement) opener.focus({ preventScroll: true })
    }
  }, [isOpen, contentKey])
}

/** Space would press a clicked button again in place of turning the page. One reached with Tab keeps the focus. */
export function useFocusAfterClicks(): void {
  useEffect(() => {
    const takeFocus = ({ target, detail }: MouseEvent) => {
      const button = (target as Element).closest('button')
      // A click that no pointer has made counts none.
      if (!button || detail === 0) return
      const panel = button.closest<HTMLElement>('[role="dialog"], .lookup-panel')
      const heir = panel?.querySelector<HTMLElement>('[data-drawer-scroller]') ?? panel
      if (heir) heir.focus({ preventScroll: true })
      else releaseFocus(button)
    }
    // Ahead of the button's own answer, which may open a panel and move the focus there.
    window.addEventListener('click', takeFocus, true)
    return () => window.removeEventListener('click', takeFocus, true)
  }, [])
}
