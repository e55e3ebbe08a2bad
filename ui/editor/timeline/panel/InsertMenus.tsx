import { lazy, Suspense, useState } from 'react'
import { isOpenTrack, SHAPE_TYPES, type ShapeType } from '@/common/project'
import { MenuButton, useOneStop } from '@/ui/shell/kit'
import { shapeActions } from '../drops/shapeClip'
import { useStage } from '../stage'

const ShapeGallery = lazy(async () => ({ default: (await import('../dialogs/ShapeGallery')).ShapeGallery }))

/** Puts shapes and whole compositions at the playhead. */
export function InsertMenus() {
  const { editor } = useStage()
  const bar = useOneStop()
  const [showsGallery, setShowsGallery] = useState(false)
  const time = () => editor.playhead.getEditTime()
  const compositionEntries = () => {
    const { compositions, activeCompositionId, tracks } = editor.getState()
    const others = compositions.filter(({ id }) => id !== activeCompositionId)
    const trackId = tracks.find((track) => track.type === 'video' && isOpenTrack(track))?.id
    if (!others.length) return [{ label: 'Keine anderen Kompositionen', disabled: true }]
    return others.map(({ id, name }) => ({
      label: name,
      icon: 'layers',
      disabled: !trackId,
      onSelect: () =>
        editor.dispatch({
          type: 'ADD_PRECOMP_CLIP',
          payload: { trackId: trackId!, compositionId: id, start: time() },
        }),
    }))
  }
  return (
    <div ref={bar} className="flex items-center">
      <MenuButton
        title="Form einfügen"
        icon="category"
        iconSize={16}
        size="xs"
        align="left"
        entries={[
          ...Object.entries(SHAPE_TYPES).map(([type, { name, icon }]) => ({
            label: name,
            icon,
            onSelect: () => editor.apply(shapeActions(editor.getState(), type as ShapeType, time())),
          })),
          'divider',
          { label: 'Fertige Formen…', icon: 'templates', onSelect: () => setShowsGallery(true) },
        ]}
      />
      {showsGallery && (
        <Suspense>
          <ShapeGallery onClose={() => setShowsGallery(false)} />
        </Suspense>
      )}
      <MenuButton
        title="Komposition einfügen"
        icon="layers"
        iconSize={16}
        size="xs"
        align="left"
        entries={compositionEntries}
      />
    </div>
  )
}
