import { lazy, Suspense } from 'react'
import type { EditorFeature, MediaPanelTabProps } from '@/ui/editor/features'
import { Spinner } from '@/ui/shell/kit'
import { dropGraphic } from './drop'

const GraphicsTab = lazy(async () => ({ default: (await import('./GraphicsTab')).GraphicsTab }))

const Content = (props: MediaPanelTabProps) => (
  <Suspense fallback={<Spinner />}>
    <GraphicsTab {...props} />
  </Suspense>
)

/** Lays graphic projects on the timeline: from a list of their own, by hand or by a drag. */
export const graphicClipFeature: EditorFeature = {
  id: 'graphic-clips',
  mediaTabs: [{ id: 'grafiken', label: 'Grafiken', icon: 'category', Content }],
  dropOnLane: dropGraphic,
}
