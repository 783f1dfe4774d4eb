import type { ReactNode, Ref } from 'react'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { SubPageHeader } from './PageHeader'
import { ScrollView } from './ScrollView'
import './settingsPage.css'

interface SettingsPageProps {
  title: string
  /** Where the header's arrow leads, or what it does instead. */
  back: string | (() => void)
  actions?: ReactNode
  scrollRef?: Ref<HTMLElement>
  children: ReactNode
}

/** The frame of every page below the settings hub: a header over one scrolling column. */
export function SettingsPage({ title, back, actions, scrollRef, children }: SettingsPageProps) {
  const onBack = typeof back === 'string' ? () => goBackTo(back) : back
  return (
    <div className="page">
      <SubPageHeader title={title} onBack={onBack}>
        {actions}
      </SubPageHeader>
      <ScrollView
        className="page-body column settings-body"
        wrapperTag="main"
        wrapperRef={scrollRef}
      >
        {children}
      </ScrollView>
    </div>
  )
}
