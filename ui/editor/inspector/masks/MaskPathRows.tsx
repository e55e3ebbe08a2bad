/*
 * Offers the ways in which a drawn mask can change over time: keyframes of its outline, following
 * a spot chosen in a video, or tracking data that is already there. The buttons work with the
 * clip's current time and the outline at that time. Whether the path has keyframes decides what
 * the stopwatch does and whether tracking data can be linked.
 */
import { counted } from '@/common/basics'
import { actionWith } from '@/common/editing'
import { isLed } from '@/common/motion'
import { type BezierMask, sharedTime } from '@/common/project'
import { trackWith } from '@/ui/editor/commands'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { maskPointsAt } from '@/ui/render/geometry'
import { ChoiceRow, IconButton, LabeledRow, SmallButton } from '@/ui/shell/kit'
import { useClip, useClipTime } from '../panel/ClipContext'

interface MaskPathRowsProps {
  mask: BezierMask
  /**
   * Bound to this mask by MaskFields and used for plain fields; setting a keyframe and linking a
   * tracker are actions of their own.
   */
  update: (updates: Partial<BezierMask>) => void
}

/** How a mask's outline changes over time: by keyframes of its path, or after a tracked point. */
export function MaskPathRows({ mask, update }: MaskPathRowsProps) {
  const { clip } = useClip()
  const editor = useEditor()
  const { dispatch } = editor
  const time = useClipTime()
  // Looks through the clips of all tracks, not just this one's, for a led clip that shares some
  // time with this clip. A shared time of 0 does not count.
  const isTracked = useEditorSelector(({ tracks }) =>
    tracks.some(({ clips }) => clips.some((one) => isLed(one) && sharedTime(one, clip) > 0)),
  )
  const keyframes = mask.keyframes?.vertices ?? []
  // A function, so that the outline is worked out at the click and not on each render.
  const outline = () => maskPointsAt(mask, time)
  const target = { clipId: clip.id, maskId: mask.id, time }
  // Records the outline as it is at this moment, for both the diamond and the first press of the
  // stopwatch.
  const key = () => dispatch(actionWith('SET_BEZIER_MASK_KEYFRAME', { ...target, vertices: outline() }))
  // If there are keyframes, the stopwatch empties them and writes the current outline into
  // `vertices` in the same update. Without that copy the mask would jump from the shape now seen
  // to the one stored before.
  const isKeyed = keyframes.length > 0
  const stopwatch = isKeyed ? 'Maskenpfad nicht mehr animieren' : 'Maskenpfad animieren'
  const add = 'Masken-Keyframe an der aktuellen Position setzen'
  // The start point is offered from two keyframes on. Its menu counts from 1 but the stored index
  // from 0, so choosing 3 stores 2.
  return (
    <>
      <LabeledRow label="Maskenpfad">
        <IconButton
          icon="timer"
          size="xs"
          active={isKeyed}
          title={stopwatch}
          onClick={() => (isKeyed ? update({ keyframes: {}, vertices: outline() }) : key())}
        />
        <IconButton icon="diamond" size="xs" title={add} onClick={key} />
        {isKeyed && (
          <span className="text-[11px] text-muted">{counted(keyframes.length, 'Keyframe', 'Keyframes')}</span>
        )}
      </LabeledRow>
      {keyframes.length > 1 && (
        <ChoiceRow
          label="Startpunkt"
          value={String(mask.firstVertexIndex ?? 0)}
          options={mask.vertices.map((_, index) => ({ value: String(index), label: String(index + 1) }))}
          onChange={(value) => update({ firstVertexIndex: Number(value) })}
        />
      )}
      {clip.type === 'video' && (
        <SmallButton
          title="Eine Stelle im Bild wählen, mit der die Maske geht, etwa ein Kennzeichen oder ein Gesicht"
          onClick={() => trackWith(editor, clip, mask.id)}
        >
          Einer Stelle im Film folgen
        </SmallButton>
      )}
      {isTracked && !isKeyed && (
        <SmallButton
          title="Tracking-Daten auf diese Maske anwenden (nutzt das letzte Tracking-Ergebnis)"
          onClick={() => dispatch(actionWith('LINK_MASK_TO_TRACKER', { ...target, trackerPointId: 'auto' }))}
        >
          Maske verfolgen
        </SmallButton>
      )}
    </>
  )
}
