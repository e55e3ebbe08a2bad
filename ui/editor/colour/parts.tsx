/*
 * Loads the styles tab and the scopes only when they are first rendered, and mounts the scopes
 * only while the layout shows them.
 */
import { lazy, Suspense } from 'react'
import { useEditorView } from '@/ui/editor/state'

/**
 * lazy needs a default export, so the named one is wrapped.
 */
export const StylesTab = lazy(async () => ({ default: (await import('./GradingSections')).GradingSections }))
const Scopes = lazy(async () => ({ default: (await import('./scopes/ScopesPanel')).ScopesPanel }))

/** Measures only while it is wanted. */
export function ScopesPlace() {
  const isWanted = useEditorView((view) => Boolean(view.currentLayout.scopesVisible))
  return (
    isWanted && (
      <Suspense fallback={null}>
        <Scopes />
      </Suspense>
    )
  )
}
