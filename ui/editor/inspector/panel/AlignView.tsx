/*
 * Lines up or spreads out the selected clips that have a picture. The buttons appear from two such
 * clips on and do their measuring on click: they read the state afresh, work out where each clip
 * is seen on the canvas and send it all in one ALIGN_CLIPS action. The same buttons serve a panel
 * of their own, for a selection without a leading clip, and the view of a single clip.
 */
import { counted } from '@/common/basics'
import { type ActionPayload, actionWith } from '@/common/editing'
import { takesEffects } from '@/common/editing/effects'
import { canvasOf, type EditorState, findClip, mediumOf } from '@/common/project'
import { clipBounds } from '@/ui/editor/preview'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { IconButton, PanelHeader } from '@/ui/shell/kit'

type AlignType = ActionPayload<'ALIGN_CLIPS'>['alignType']

const ALIGN: { type: AlignType; title: string; icon: string }[] = [
  { type: 'left', title: 'Align Left', icon: 'align_horizontal_left' },
  { type: 'centerH', title: 'Align Center Horizontal', icon: 'align_horizontal_center' },
  { type: 'right', title: 'Align Right', icon: 'align_horizontal_right' },
  { type: 'top', title: 'Align Top', icon: 'align_vertical_top' },
  { type: 'centerV', title: 'Align Center Vertical', icon: 'align_vertical_center' },
  { type: 'bottom', title: 'Align Bottom', icon: 'align_vertical_bottom' },
]

const DISTRIBUTE: typeof ALIGN = [
  { type: 'distributeH', title: 'Distribute Horizontally', icon: 'horizontal_distribute' },
  { type: 'distributeV', title: 'Distribute Vertically', icon: 'vertical_distribute' },
]

/**
 * Keeps the order of the selection and skips ids that are no longer on a track as well as clips
 * that take no effects.
 */
export const chosenPictures = ({ tracks, selectedClipIds }: EditorState) =>
  selectedClipIds.flatMap((id) => {
    const clip = findClip(tracks, id)?.clip
    return clip && takesEffects(clip) ? [clip] : []
  })

/** Lines up the selected pictures, titles and shapes by their edges as they are seen. */
export function AlignButtons() {
  const { dispatch, getState, playhead } = useEditor()
  // The selector gives a number, so the buttons render again only when the count changes and not
  // with each edit. The hooks stay above the early return, as React needs the same ones on every
  // render.
  const count = useEditorSelector((state) => chosenPictures(state).length)
  if (count < 2) return null
  const align = (alignType: AlignType) => {
    const state = getState()
    const clips = chosenPictures(state)
    const canvas = canvasOf(state)
    const drawn = Object.fromEntries(
      clips.flatMap((clip) => {
        const bounds = clipBounds(clip, mediumOf(clip, state.media), canvas)
        // A clip without bounds is missing from drawn but still named in clipIds, so the action
        // must cope with an id that has no entry.
        return bounds ? [[clip.id, bounds]] : []
      }),
    )
    dispatch(
      actionWith('ALIGN_CLIPS', {
        clipIds: clips.map(({ id }) => id),
        alignType,
        canvasWidth: canvas.width,
        canvasHeight: canvas.height,
        drawn,
        time: playhead.getTime(),
      }),
    )
  }
  const buttons = (list: typeof ALIGN) =>
    list.map(({ type, title, icon }) => (
      <IconButton key={type} size="xs" icon={icon} title={title} onClick={() => align(type)} />
    ))
  // Spreading out needs a third picture, as between two there is none to move.
  return (
    <div className="flex flex-wrap items-center gap-1">
      {buttons(ALIGN)}
      {count >= 3 && buttons(DISTRIBUTE)}
    </div>
  )
}

/** For several selected clips of which none comes first. */
export function AlignView() {
  // This counts all that is selected, so the subtitle can name more clips than the buttons act on.
  const count = useEditorSelector((state) => state.selectedClipIds.length)
  return (
    <div>
      <PanelHeader
        title="Align & Distribute"
        subtitle={counted(count, 'Clip', 'Clips')}
        icon="align_horizontal_left"
      />
      <div className="px-3">
        <AlignButtons />
      </div>
    </div>
  )
}
