import type { ReactNode } from 'react'
import { IconButton } from './Button'

interface SubPageHeaderProps {
  title: ReactNode
  backLabel?: string
  onBack: () => void
  /** Actions at the right end. */
  children?: ReactNode
}

/** The bar of a page below a tab: back button, title in the middle, actions. */
export function SubPageHeader({ title, backLabel = '返回', onBack, children }: SubPageHeaderProps) {
  return (
    <header className="page-bar column">
      <IconButton icon="back" label={backLabel} onClick={onBack} />
      <h1>{title}</h1>
      <span className="end">{children}</span>
    </header>
  )
}

interface TabPageHeaderProps {
  title: ReactNode
  /** Actions at the right end. */
  children?: ReactNode
}

/** The large heading of a tab page. */
export function TabPageHeader({ title, children }: TabPageHeaderProps) {
  return (
    <header className="page-head">
      <h1>{title}</h1>
      {children}
    </header>
  )
}
