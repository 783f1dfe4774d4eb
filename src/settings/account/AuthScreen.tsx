/*
 * Lays out a full page with a bar for the corner button above a scrolling form, and passes each
 * submit on to the caller. It holds no state: the fields and the submit button arrive as children,
 * so values, checks and requests stay with the caller.
 */
import type { ReactNode } from 'react'
import { ScrollView } from '../../ui/controls/ScrollView'

interface AuthScreenProps {
  /** The button at the top left. */
  corner: ReactNode
  title: string
  intro?: string
  onSubmit: () => void
  children: ReactNode
}

/** A full-screen form under the app's icon: signing in, or resetting the password. */
export function AuthScreen({ corner, title, intro, onSubmit, children }: AuthScreenProps) {
  return (
    <div className="page">
      <header className="page-bar column">{corner}</header>
      <ScrollView className="page-body column" wrapperTag="main">
        <form
          className="account-form account-screen"
          noValidate
          onSubmit={(event) => {
            // Without this the browser would send the form itself and load a new page, losing what
            // was typed.
            event.preventDefault()
            onSubmit()
          }}
        >
          <div className="account-welcome">
            <img src="/pwa-512.png" alt="" width={64} height={64} />
            <h1 className="t-title">{title}</h1>
            <p className="t-sub muted">{intro}</p>
          </div>
          {children}
        </form>
      </ScrollView>
    </div>
  )
}
