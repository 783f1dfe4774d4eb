import { useState } from 'react'
import type { ReaderLocation } from '../../../engine/src/protocol'
import type { StagedWord } from '../../db/database'
import { cfiSpineIndex } from '../cfi'
import type { ReaderCommands } from '../host/bridge'
import type { ShowToast } from '../screen/readerToast'

interface LookupReturnJump {
  originCfi: string
  jumpCfi: string
  landedPage?: number
  /** The user has read on from the example, so the button makes itself small. */
  isCompact: boolean
  isReturning: boolean
}

interface ReturnJumpOptions {
  commands: ReaderCommands
  locationCfi: string
  showToast: ShowToast
  onJump: () => void
}

const RETURN_BUTTON_COMPACT_PAGES = 2
const RETURN_BUTTON_EXPAND_PAGES = 1

/** The trip from a lookup to an earlier example in the same book, and back. */
export function useReturnJump({ commands, locationCfi, showToast, onJump }: ReturnJumpOptions) {
  const [jump, setJump] = useState<LookupReturnJump | null>(null)
  return {
    jump,
    jumpToExample({ cfi }: StagedWord, originCfi: string): void {
      if (jump || !cfi) {
        showToast(jump ? '请先返回原文再跳转' : '该例句无原文位置')
        return
      }
      setJump({ originCfi, jumpCfi: cfi, isCompact: false, isReturning: false })
      onJump()
      commands.goToCfi(cfi)
    },
    goBack(): void {
      if (!jump) return
      // The origin may be on the screen already, and then the page reports no new location.
      const hasArrived = isSameChapter(jump.originCfi, locationCfi)
      setJump(hasArrived ? null : { ...jump, isReturning: true })
      commands.goToCfi(jump.originCfi)
    },
    onRelocated: (location: ReaderLocation) => setJump((known) => known && follow(known, location)),
  }
}

function follow(jump: LookupReturnJump, location: ReaderLocation): LookupReturnJump | null {
  const page = location.bookCurrentPage
  if (jump.isReturning) return isSameChapter(jump.originCfi, location.cfi) ? null : jump
  if (jump.landedPage === undefined) {
    return isSameChapter(jump.jumpCfi, location.cfi) ? { ...jump, landedPage: page } : jump
  }
  const limit = jump.isCompact ? RETURN_BUTTON_EXPAND_PAGES : RETURN_BUTTON_COMPACT_PAGES
  return { ...jump, isCompact: Math.abs(page - jump.landedPage) > limit }
}

function isSameChapter(a: string, b: string): boolean {
  return cfiSpineIndex(a) === cfiSpineIndex(b)
}
