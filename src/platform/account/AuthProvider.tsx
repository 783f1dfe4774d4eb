/*
 * Puts the account's state and operations into one React context. `createAccount` reports changes
 * through the reducer's dispatch, `AuthProvider` merges them into its state, and `useAuth` hands
 * both to screens. Outside the provider the context reads as signed out and its operations reject.
 */
import { createContext, type ReactNode, use, useEffect, useMemo, useReducer, useState } from 'react'
import { type AccountOperations, type AccountState, createAccount, SIGNED_OUT } from './account'

export type AuthContextValue = AccountState & AccountOperations

const notMounted = () => Promise.reject(new Error('AuthProvider is not mounted'))

export const AuthContext = createContext<AuthContextValue>({
  ...SIGNED_OUT,
  signIn: notMounted,
  signInPhone: notMounted,
  signUp: notMounted,
  signOut: notMounted,
  resetPassword: notMounted,
  deleteAccount: notMounted,
  updateNickname: notMounted,
  bindPhone: notMounted,
  unlinkPhone: notMounted,
  bindEmail: notMounted,
  unbindEmail: notMounted,
  requestSmsCode: notMounted,
  requestBindEmailCode: notMounted,
  refresh: notMounted,
})

/** The user's account, and what can be done with it. */
export function useAuth(): AuthContextValue {
  return use(AuthContext)
}

/** Provides the account state to the whole app. */
export function AuthProvider({ children }: { children: ReactNode }) {
  // Changes are partial: one that brings only a status and a user keeps the identities already
  // known.
  const [{ status, user, identities }, show] = useReducer(
    (state: AccountState, change: Partial<AccountState>) => ({ ...state, ...change }),
    { ...SIGNED_OUT, status: 'loading' },
  )
  const [account] = useState(() => createAccount(show))
  // `start` returns its own stop function, which React calls on unmount to end the timer and
  // listeners.
  useEffect(() => account.start(), [account])
  const value = useMemo(
    () => ({ status, user, identities, ...account.operations }),
    [status, user, identities, account],
  )
  return <AuthContext value={value}>{children}</AuthContext>
}
