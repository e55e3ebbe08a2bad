/*
 * Lists a clip's drawn masks and lets the user add, open, lock and delete them. Two kinds of state
 * meet here: the masks belong to the clip and change through dispatched actions, while the open
 * mask is kept in the `maskEditing` store and set with `editMask`. Adding and removing therefore
 * have to touch both.
 */
import type { MaskVertex } from '@/common/project'
import { endTracking } from '@/ui/editor/commands'
import { FixedSection } from '@/ui/editor/kit'
import { editMask, maskEditing, newMask } from '@/ui/editor/preview'
import { useEditor, useStoreSelector } from '@/ui/editor/state'
import { defaultEllipseMaskVertices, defaultRectangleMaskVertices } from '@/ui/render/geometry'
import { cx, IconButton, PlainButton } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import { drawMask } from './drawMask'
import { MaskFields } from './MaskFields'

/** The masks that are drawn on a clip, one card each; the open one can also be changed on the picture. */
export function BezierMasksSection() {
  const { clip } = useClip()
  const editor = useEditor()
  const { dispatch } = editor
  // The store names one open mask together with its clip. If that is another clip, the result is
  // null and no card here is expanded.
  const activeId = useStoreSelector(maskEditing, ({ clipId, maskId }) => (clipId === clip.id ? maskId : null))
  const masks = clip.bezierMasks ?? []
  const add = (vertices: MaskVertex[]) => {
    // Built before the dispatch because its id is needed afterwards to open the new mask.
    const mask = newMask(clip, vertices)
    dispatch({ type: 'ADD_BEZIER_MASK', payload: { clipId: clip.id, mask } })
    editMask(clip.id, mask.id)
  }
  const remove = (maskId: string) => {
    dispatch({ type: 'REMOVE_BEZIER_MASK', payload: { clipId: clip.id, maskId } })
    // Without this the store would go on naming a mask that is gone. Deleting a closed mask leaves
    // the open one open.
    if (maskId === activeId) editMask(clip.id, null)
    // Tracking that has this mask as its target ends with it; tracking for another mask goes on.
    // The state is read at the click, so the section need not subscribe to it.
    if (maskId === editor.getState().trackTargetMaskId) endTracking(editor)
  }
  const button = (icon: string, title: string, onClick: () => void) => (
    <IconButton icon={icon} size="xs" title={title} onClick={onClick} />
  )
  return (
    <FixedSection
      title="Gezeichnete Masken"
      icon="pen"
      actions={
        <>
          {button('square', 'Rechteck-Maske hinzufügen', () => add(defaultRectangleMaskVertices()))}
          {button('circle', 'Ellipsen-Maske hinzufügen', () => add(defaultEllipseMaskVertices()))}
          {button('draw', 'Freihand zeichnen', () => drawMask(editor, clip))}
        </>
      }
    >
      {masks.length === 0 && <p className="text-[11px] text-muted">Keine Masken.</p>}
      {masks.map((mask) => {
        // Clicking the header of the open card passes null and closes it. Clicking another one
        // replaces the id in the store, so no more than one card shows its fields.
        const isActive = mask.id === activeId
        // Names what a click will do, while the icon shows the present state: a locked mask has
        // the closed lock and the title "Entsperren".
        const lock = mask.locked ? 'Entsperren' : 'Sperren'
        return (
          <div
            key={mask.id}
            data-mask-id={mask.id}
            className={cx('rounded-md border', isActive ? 'border-accent bg-surface-2' : 'border-line')}
          >
            <div className="flex items-center gap-1 pr-1">
              <PlainButton
                aria-expanded={isActive}
                className="flex min-w-0 flex-1 items-baseline gap-1.5 px-2 py-1.5 text-left text-xs"
                onClick={() => editMask(clip.id, isActive ? null : mask.id)}
              >
                <span className="truncate">{mask.name}</span>
                <span className="text-[11px] text-muted">({mask.vertices.length} pts)</span>
              </PlainButton>
              <IconButton
                icon={mask.locked ? 'lock' : 'unlock'}
                size="xs"
                active={mask.locked}
                title={lock}
                onClick={() =>
                  dispatch({
                    type: 'UPDATE_BEZIER_MASK',
                    payload: { clipId: clip.id, maskId: mask.id, updates: { locked: !mask.locked } },
                  })
                }
              />
              <IconButton icon="delete" size="xs" title="Maske löschen" onClick={() => remove(mask.id)} />
            </div>
            {isActive && <MaskFields mask={mask} />}
          </div>
        )
      })}
    </FixedSection>
  )
}
