import { Component, type ErrorInfo, type ReactNode } from 'react'
import { Button } from '@/ui/shell/kit'

/** Holds a failing layer, so that the rest of the editor stays up. */
export class PreviewErrorBoundary extends Component<{ children: ReactNode }, { error: Error | null }> {
  override state = { error: null as Error | null }

  static getDerivedStateFromError(error: Error) {
    return { error }
  }

  override componentDidCatch(error: Error, info: ErrorInfo) {
    console.error('[PreviewPanel] Render error caught by boundary:', error, info.componentStack)
  }

  override render() {
    const { error } = this.state
    if (!error) return this.props.children
    return (
      <div
        role="alert"
        className="absolute inset-0 flex flex-col items-center justify-center gap-4 text-3xl text-error"
      >
        <strong>Preview Error</strong>
        <span className="max-w-3/4 text-center text-2xl">{error.message}</span>
        <Button onClick={() => this.setState({ error: null })}>Retry</Button>
      </div>
    )
  }
}
