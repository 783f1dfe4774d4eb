/*
 * Replaces its children with an error page when one of them throws while rendering. The error is
 * kept in state, which decides between the children and the error page. Two things clear it: a new
 * `path` from the parent, or the button that leads home.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { Button } from '../ui/controls/Button'

interface ErrorBoundaryProps {
  children: ReactNode
  /** A change of path clears the error. */
  path?: string
}

interface ErrorBoundaryState {
  hasError: boolean
  error: Error | null
}

/** Catches the render errors of the page below it and offers the way home. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { hasError: false, error: null }

  /**
   * Runs while rendering and so may only return state; the logging is left to `componentDidCatch`.
   */
  static getDerivedStateFromError(error: Error): ErrorBoundaryState {
    return { hasError: true, error }
  }

  override componentDidCatch(error: Error, info: ErrorInfo): void {
    console.error('[ErrorBoundary]', error, info.componentStack)
  }

  override componentDidUpdate({ path }: ErrorBoundaryProps): void {
    // The update that brings the error leaves `path` as it was, so it does not clear the error at
    // once.
    if (this.state.hasError && path !== this.props.path) {
      this.setState({ hasError: false, error: null })
    }
  }

  /**
   * An arrow function, so `this` survives being passed as a click handler.
   */
  goHome = () => {
    // Needed besides the new hash, because without a `path` prop no navigation would clear the
    // error.
    this.setState({ hasError: false, error: null })
    window.location.hash = '#/'
  }

  override render(): ReactNode {
    if (!this.state.hasError) return this.props.children
    return (
      <div className="error-page">
        <h1 className="t-title">页面出错了</h1>
        <p className="t-sub sec">{this.state.error?.message}</p>
        <Button variant="primary" onClick={this.goHome}>
          返回首页
        </Button>
      </div>
    )
  }
}
