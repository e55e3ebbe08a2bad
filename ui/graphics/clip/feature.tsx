/*
 * Ties graphic clips into the editor: a tab that lists graphic projects, a drop onto a lane, a
 * note for the export, menu entries on a clip, and a check for changed projects. The larger
 * modules come in by dynamic import when they are needed. Menu choices go through one runner that
 * shows a failure as a toast, while a failure of the check is only logged.
 */
import { lazy, Suspense } from 'react'
import { GRAPHIC_CLIP_TYPE, type GraphicClip } from '@/common/graphics'
import { wholeCompositions } from '@/common/project'
import { inWords } from '@/common/reasons'
import { type EditorFeature, lazyPart } from '@/ui/editor/features'
import type { EditorContextValue } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { dropGraphic } from './drop'

const Content = lazyPart(async () => (await import('./GraphicsTab')).GraphicsTab)

const ChangedBanner = lazy(async () => ({ default: (await import('./ChangedBanner')).ChangedBanner }))

const ExportNote = () => (
  <Suspense>
    <ChangedBanner />
  </Suspense>
)

/** Who comes back from a graphic wants to see in the film what was changed there. */
async function tellOnce(editor: EditorContextValue, signal: AbortSignal) {
  const { tellChanged } = await import('./changed')
  const changed = await tellChanged(editor)
  // Import and comparison both take time, and the editor may have been left meanwhile; without the
  // look at the signal, the toast would still appear.
  if (!changed || signal.aborted) return
  globalToast.info(changed.message, 15_000, { label: 'Neu laden', run: changed.refresh, until: signal })
}

const run = (name: 'editGraphic' | 'refreshGraphics', editor: EditorContextValue, clip: GraphicClip) =>
  void import('./edit')
    .then((edits) => edits[name](editor, clip))
    .catch((error) => globalToast.error(`Grafik: ${inWords(error)}`))

/** Lays graphic projects on the timeline: from a list of their own, by hand or by a drag. */
export const graphicClipFeature: EditorFeature = {
  id: 'graphic-clips',
  mediaTabs: [{ id: 'grafiken', label: 'Grafiken', icon: 'category', Content }],
  dropOnLane: dropGraphic,
  ExportNote,
  follow(editor) {
    const ended = new AbortController()
    // The search covers every composition and not just the open tracks, so a nested graphic is
    // enough to start the check.
    const hasGraphics = wholeCompositions(editor.getState()).some(({ tracks }) =>
      tracks.some(({ clips }) => clips.some(({ type }) => type === GRAPHIC_CLIP_TYPE)),
    )
    if (hasGraphics)
      tellOnce(editor, ended.signal).catch((error) => console.warn('[Graphics] Not compared:', error))
    return () => ended.abort()
  },
  clipMenu(editor, clip) {
    if (clip.type !== GRAPHIC_CLIP_TYPE) return []
    const graphic = clip as GraphicClip
    // The second entry is false for a clip without a project path, as there is nothing to load it
    // from.
    return [
      {
        label: 'Grafik bearbeiten',
        icon: 'edit',
        onSelect: () => run('editGraphic', editor, graphic),
      },
      graphic.graphicProjectPath !== null && {
        label: 'Grafik neu laden',
        icon: 'refresh',
        onSelect: () => run('refreshGraphics', editor, graphic),
      },
    ]
  },
}
