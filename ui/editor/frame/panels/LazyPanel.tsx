/*
 * Draws a panel from its definition: the component comes through `load`, its props from the
 * definition's own hook, and a guard around both mounts the content anew for each attempt.
 */
import type { ComponentType } from 'react'
import { keptFor } from '@/common/basics'
import { type EditorPanel, lazyPart } from '@/ui/editor/features'
import { PanelGuard } from '@/ui/editor/kit'

type AnyComponent = ComponentType<object>
type Load = () => Promise<AnyComponent>

/**
 * Called during each render, so the same `load` has to give the same component: another identity
 * would make React remount the panel and drop its state.
 */
export const lazyOf = keptFor((load: Load): AnyComponent => lazyPart(load))

const noProps = () => ({})

function PanelContent({ definition }: { definition: EditorPanel }) {
  const { load, useProps = noProps } = definition
  const props = useProps()
  const Panel = lazyOf(load)
  return <Panel {...props} />
}

export const LazyPanel = ({ definition }: { definition: EditorPanel }) => (
  <PanelGuard name={definition.key}>
    {(attempt) => <PanelContent key={`${definition.key}${attempt}`} definition={definition} />}
  </PanelGuard>
)
