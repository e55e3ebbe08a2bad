/*
 * Catches errors thrown while its children render and shows a message with a retry button instead.
 * It also registers the failure with the scope's late work, and withdraws it on retry or unmount.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { inWords } from '@/common/reasons'
import { Button } from '@/ui/shell/kit'
import { type PreviewScope, PreviewScopeContext } from './previewScope'

/** Holds a failing layer, so that the rest of the editor stays up. */
export class PreviewErrorBoundary extends Component<{ children: ReactNode }, { error: Error | null }> {
  static override contextType = PreviewScopeContext
  declare context: PreviewScope
  override state = { error: null as Error | null }
  /**
   * Withdraws the registered failure; does nothing until there is one.
   */
  private forget = () => {}

  static getDerivedStateFromError(error: Error) {
    return { error }
  }

  override componentDidCatch(error: Error, info: ErrorInfo) {
    console.error('[PreviewPanel] Render error caught by boundary:', error, info.componentStack)
    // A second error replaces the first, so at most one failure is registered.
    this.forget()
    // A film would go on with the message in place of its picture.
    this.forget = this.context.late.add({
      clipId: '',
      stage: 'picture',
      // The rejection is made only when asked for; made at once, it could go unhandled.
      prepare: () => Promise.reject(error),
    })
  }

  override componentWillUnmount() {
    this.forget()
  }

  private retry = () => {
    // If the children fail again, componentDidCatch registers the new error.
    this.forget()
    this.setState({ error: null })
  }

  override render() {
    const { error } = this.state
    if (!error) return this.props.children
    // An exported frame must not contain the message.
    if (this.context.exportMode) return null
    return (
      <div
        role="alert"
        className="absolute inset-0 flex flex-col items-center justify-center gap-4 text-3xl text-error [&>button]:[zoom:2]"
      >
        <strong>Preview Error</strong>
        <span className="max-w-3/4 text-center text-2xl">{inWords(error)}</span>
        <Button onClick={this.retry}>Retry</Button>
      </div>
    )
  }
}
