import type { ReactNode, Ref } from 'react'
import { classNames } from '../../utils/classNames'

interface ScrollViewProps {
  className?: string
  /** Of the element around the content. */
  contentClassName?: string
  /** Receives the scrolling element. */
  ref?: Ref<HTMLElement>
  children?: ReactNode
}

/** The scrolling part of a page. */
export function ScrollView({ className, contentClassName, ref, children }: ScrollViewProps) {
  return (
    <main ref={ref} className={classNames('scroll-view', className)}>
      <div className={contentClassName}>{children}</div>
    </main>
  )
}
