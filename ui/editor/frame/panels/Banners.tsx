/*
 * Draws the banner of each feature whose `isShown` accepts the open project, and none while no
 * project is open; each has its own Suspense, so one that still loads leaves the others standing.
 */
import { Suspense } from 'react'
import { featuresWith } from '@/ui/editor/features'
import { useEditorView } from '@/ui/editor/state'

/** What features say of the open project as a whole. */
export function Banners({ onBackToDashboard }: { onBackToDashboard: () => void }) {
  const project = useEditorView((view) => view.projectManifest)
  return featuresWith('banner').map(({ id, banner: { isShown, Content } }) =>
    project && isShown(project) ? (
      <Suspense key={id} fallback={null}>
        <Content onBackToDashboard={onBackToDashboard} />
      </Suspense>
    ) : null,
  )
}
