import { Component, type ErrorInfo, type ReactNode } from 'react'
import { Emoji } from '@/ui/shell/fonts'
import { Button, CopyButton } from '@/ui/shell/kit'

interface State {
  error: Error | null
  componentStack: string | null
  /** What ends with this page, once that is told. */
  lost: string
}

/** Stands in for the whole page when a screen can't be drawn. */
export class ErrorBoundary extends Component<{ children: ReactNode }, State> {
  override state: State = { error: null, componentStack: null, lost: '' }

  static getDerivedStateFromError(error: unknown): Partial<State> {
    return { error: error instanceof Error ? error : new Error(String(error)) }
  }

  override componentDidCatch(error: Error, info: ErrorInfo) {
    console.error('[ErrorBoundary] Caught error:', error, info)
    this.setState({ componentStack: info.componentStack ?? null })
  }

  /** Runs go on behind a screen that can't be drawn. */
  private reload = () => {
    const lost = this.state.lost ? '' : globalThis.leavingNote?.()
    if (lost) this.setState({ lost })
    else location.reload()
  }

  override render() {
    const { error, componentStack, lost } = this.state
    if (!error) return this.props.children
    return (
      <main className="flex h-full flex-col items-start gap-4 overflow-y-auto p-10">
        <h1 className="text-xl font-bold text-error">
          <Emoji of="⚠️" /> Fehler aufgetreten
        </h1>
        <section className="w-full max-w-3xl rounded-lg border border-line bg-surface-1 p-4">
          <h2 className="mb-2 text-[13px] font-semibold">Fehlermeldung:</h2>
          <pre className="mb-3 font-mono text-xs whitespace-pre-wrap text-error select-text">
            {String(error)}
          </pre>
          <CopyButton variant="secondary" text={`${error}${componentStack ?? ''}`}>
            Fehler kopieren
          </CopyButton>
        </section>
        {componentStack && (
          <details className="w-full max-w-3xl text-xs text-muted">
            <summary>Stack Trace anzeigen</summary>
            <pre className="mt-2 font-mono whitespace-pre-wrap select-text">{componentStack}</pre>
          </details>
        )}
        {lost && <p role="alert">{lost}</p>}
        <Button size="md" onClick={this.reload}>
          <Emoji of="🔄" /> {lost ? 'Trotzdem neu laden' : 'Anwendung neu laden'}
        </Button>
      </main>
    )
  }
}
