import { Component, type ReactNode } from 'react'

/** Chats outlive versions of the application: a message that can't be drawn takes nothing else with it. */
export class MessageBoundary extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override componentDidCatch(error: Error) {
    console.error('[AIChatSection] A message can not be shown:', error)
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children
    return <p className="text-muted text-xs">Diese Nachricht lässt sich nicht anzeigen.</p>
  }
}
