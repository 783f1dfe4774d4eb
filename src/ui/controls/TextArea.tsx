import { type ComponentProps, useImperativeHandle, useLayoutEffect, useRef } from 'react'
import { classNames } from '../../utils/classNames'

interface TextAreaProps extends ComponentProps<'textarea'> {
  /** The field's accessible name. */
  label: string
  value: string
}

/** A multi-line field that grows with its text, from `rows` lines up to its CSS `max-height`. */
export function TextArea({ label, value, rows = 3, className, ref, ...rest }: TextAreaProps) {
  const areaRef = useRef<HTMLTextAreaElement>(null)
  useImperativeHandle(ref, () => areaRef.current!, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new text needs a new measurement
  useLayoutEffect(() => {
    const area = areaRef.current!
    area.style.height = ''
    if (area.scrollHeight > area.clientHeight) area.style.height = `${area.scrollHeight}px`
  }, [value])
  return (
    <textarea
      ref={areaRef}
      className={classNames('input input-lines', className)}
      aria-label={label}
      rows={rows}
      value={value}
      {...rest}
    />
  )
}
