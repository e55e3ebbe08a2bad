import { lazy, Suspense } from 'react'
import type { EditorFeature } from '@/ui/editor/features'
import { Spinner } from '@/ui/shell/kit'

const VoicesTab = lazy(async () => ({ default: (await import('./panel/VoicesTab')).VoicesTab }))

const Content = () => (
  <Suspense fallback={<Spinner />}>
    <VoicesTab />
  </Suspense>
)

/** Free voices that speak a text into the project. */
export const voicesFeature: EditorFeature = {
  id: 'voices',
  mediaTabs: [{ id: 'stimmen', label: 'Stimmen', icon: 'mic', Content, group: 'ai' }],
}
