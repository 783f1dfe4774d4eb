import type { ReactNode } from 'react'
import { Icon } from '../../ui/icons/Icon'

/** The user's name, with one smaller line below it. */
export function ProfileCard({ name, children }: { name: string; children: ReactNode }) {
  return (
    <section className="group card account-profile">
      <Icon name="user" />
      <div>
        <h2 className="t-title one-line">{name}</h2>
        {children}
      </div>
    </section>
  )
}
