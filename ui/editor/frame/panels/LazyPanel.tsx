import { type ComponentType, lazy } from 'react'
import type { EditorPanel } from '@/ui/editor/features'
import { PanelGuard } from '@/ui/editor/kit'

type AnyComponent = ComponentType<object>
type Load = () => Promise<AnyComponent>
const loaded = new Map<Load, AnyComponent>()

/** A module that was fetched once shows at once the next time; one that failed is fetched again. */
export function lazyOf(load: Load): AnyComponent {
  const known = loaded.get(load)
  if (known) return known
  const component = lazy(async () => {
    try {
      return { default: await load() }
    } catch (error) {
      loaded.delete(load)
      throw error
    }
  })
  loaded.set(load, component)
  return component
}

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
