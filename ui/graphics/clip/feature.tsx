import { lazy, Suspense } from 'react'
import { GRAPHIC_CLIP_TYPE, type GraphicClip } from '@/common/graphics'
import { inWords } from '@/common/reasons'
import type { EditorFeature, MediaPanelTabProps } from '@/ui/editor/features'
import type { EditorContextValue } from '@/ui/editor/state'
import { Spinner } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { dropGraphic } from './drop'

const GraphicsTab = lazy(async () => ({ default: (await import('./GraphicsTab')).GraphicsTab }))

const Content = (props: MediaPanelTabProps) => (
  <Suspense fallback={<Spinner />}>
    <GraphicsTab {...props} />
  </Suspense>
)

type Edit = 'editGraphic' | 'refreshGraphic'

const run = (name: Edit, editor: EditorContextValue, clip: GraphicClip) =>
  void import('./edit')
    .then((edits) => edits[name](editor, clip))
    .catch((error) => globalToast.error(`Grafik: ${inWords(error)}`))

/** Lays graphic projects on the timeline: from a list of their own, by hand or by a drag. */
export const graphicClipFeature: EditorFeature = {
  id: 'graphic-clips',
  mediaTabs: [{ id: 'grafiken', label: 'Grafiken', icon: 'category', Content }],
  dropOnLane: dropGraphic,
  clipMenu(editor, clip) {
    if (clip.type !== GRAPHIC_CLIP_TYPE) return []
    const graphic = clip as GraphicClip
    return [
      {
        label: 'Grafik bearbeiten',
        icon: 'edit',
        onSelect: () => run('editGraphic', editor, graphic),
      },
      graphic.graphicProjectPath !== null && {
        label: 'Grafik neu laden',
        icon: 'refresh',
        onSelect: () => run('refreshGraphic', editor, graphic),
      },
    ]
  },
}
