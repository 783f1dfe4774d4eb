/*
 * Wraps its children in a scrolling element and hands out two refs: `wrapperRef` gives the element
 * itself, `ref` a small handle to read and set the scroll position. Both go through one inner ref,
 * which the handle's methods read at each call, so the handle can be made once and stay the same
 * object.
 */
import {
  type ComponentProps,
  type CSSProperties,
  type ReactNode,
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useRef,
} from 'react'
import { classNames } from '../../utils/classNames'

export interface ScrollViewHandle {
  getScrollTop: () => number
  getMaxScrollTop: () => number
  scrollTo: (top: number, animated?: boolean) => void
}

interface ScrollViewProps {
  children?: ReactNode
  className?: string
  style?: CSSProperties
  contentClassName?: string
  contentStyle?: CSSProperties
  wrapperTag?: 'div' | 'main' | 'section'
  /** Receives the scrolling element. */
  wrapperRef?: Ref<HTMLElement>
  /**
   * Spread last, so a `className` or `style` in here replaces the view's own, "scroll-view"
   * included.
   */
  wrapperAttrs?: ComponentProps<'div'>
  /** Called once, when the view can be scrolled. */
  onReady?: () => void
  ref?: Ref<ScrollViewHandle>
}

/** The scrolling part of a page, which its screen can read and steer. */
export function ScrollView({
  children,
  className,
  style,
  contentClassName,
  contentStyle,
  wrapperTag: Wrapper = 'div',
  wrapperRef,
  wrapperAttrs,
  onReady,
  ref,
}: ScrollViewProps) {
  const elementRef = useRef<HTMLElement>(null)
  useImperativeHandle(wrapperRef, () => elementRef.current as HTMLElement, [])
  useImperativeHandle(
    ref,
    () => ({
      getScrollTop: () => elementRef.current?.scrollTop ?? 0,
      getMaxScrollTop: () => {
        const { scrollHeight = 0, clientHeight = 0 } = elementRef.current ?? {}
        // Content 2000 high in a view of 680 can scroll by 1320; content that fits gives 0.
        return Math.max(0, scrollHeight - clientHeight)
      },
      scrollTo: (top, animated = false) =>
        elementRef.current?.scrollTo({ top, behavior: animated ? 'smooth' : 'instant' }),
    }),
    [],
  )
  // Reads the latest `onReady` without making it a dependency, so a new callback doesn't run the
  // effect again.
  const ready = useEffectEvent(() => {
    onReady?.()
  })
  useEffect(() => ready(), [])

  return (
    <Wrapper
      ref={elementRef as Ref<HTMLDivElement>}
      className={classNames('scroll-view', className)}
      style={style}
      data-scroll-view=""
      {...wrapperAttrs}
    >
      <div className={contentClassName} style={contentStyle} data-scroll-content="">
        {children}
      </div>
    </Wrapper>
  )
}
