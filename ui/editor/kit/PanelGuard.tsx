import { Component, type ReactNode, Suspense, useState } from 'react'
import { inWords } from '@/common/reasons'
import { EmptyState, SmallButton, Spinner } from '@/ui/shell/kit'

interface BoundaryProps {
  name: string
  onRetry: () => void
  children: ReactNode
}

/** A panel that fails takes no other with it. */
class PanelBoundary extends Component<BoundaryProps, { error: Error | null }> {
  override state = { error: null as Error | null }

  static getDerivedStateFromError(error: Error) {
    return { error }
  }

  override componentDidCatch(error: Error) {
    console.error(`[EditorLayout] Panel ${this.props.name} failed:`, error)
  }

  override render() {
    const { error } = this.state
    if (!error) return this.props.children
    return (
      <div className="flex h-full items-center justify-center">
        <EmptyState icon="alertTriangle" message="Dieser Bereich konnte nicht angezeigt werden.">
          <p className="mt-1 mb-3 text-[11px] select-text">{inWords(error)}</p>
          <SmallButton
            onClick={() => {
              this.setState({ error: null })
              this.props.onRetry()
            }}
          >
            Nochmal versuchen
          </SmallButton>
        </EmptyState>
      </div>
    )
  }
}

interface PanelGuardProps {
  name: string
  /** Called anew for each attempt. */
  children: (attempt: number) => ReactNode
}

/** Shows a spinner while a panel loads, and a way to try again when it fails. */
export function PanelGuard({ name, children }: PanelGuardProps) {
  const [attempt, setAttempt] = useState(0)
  return (
    <PanelBoundary name={name} onRetry={() => setAttempt(attempt + 1)}>
      <Suspense
        fallback={
          <div className="flex h-full items-center justify-center">
            <Spinner size={20} inline />
          </div>
        }
      >
        {children(attempt)}
      </Suspense>
    </PanelBoundary>
  )
}
