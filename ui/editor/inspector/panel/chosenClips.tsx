import { isHeld, soundBeside } from '@/common/editing'
import type { EditorState, PropsPatch, TimelineClip } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { useClip } from './ClipContext'

/** The chosen clips of some types that may be changed, in the order of the timeline. */
export const chosenClips = (
  { tracks, selectedClipIds }: Pick<EditorState, 'tracks' | 'selectedClipIds'>,
  types: readonly TimelineClip['type'][],
): TimelineClip[] =>
  tracks.flatMap((track) =>
    track.clips.filter(
      (clip) => selectedClipIds.includes(clip.id) && types.includes(clip.type) && !isHeld(track, clip),
    ),
  )

/** For sections that change all chosen clips of some types at once, or what is heard of them. */
export function useChosenClips(types: readonly TimelineClip['type'][], { heard = false } = {}) {
  const { clip: selected } = useClip()
  const { apply } = useEditor()
  const meant = (state: EditorState, clip: TimelineClip) => (heard && soundBeside(state, clip)) || clip
  const clip = useEditorSelector((state) => meant(state, selected))
  const chosen = useEditorSelector(
    (state) => [...new Set(chosenClips(state, types).map((one) => meant(state, one)))],
    shallowEqual,
  )
  const clips = chosen.some(({ id }) => id === clip.id) ? chosen : [clip]
  return {
    clip,
    clips,
    count: clips.length,
    changeProps: (props: PropsPatch) =>
      apply(
        clips.map(({ id: clipId }) => ({ type: 'UPDATE_CLIP_PROPS', payload: { clipId, props } })),
        { merge: `props|${clips.map(({ id }) => id)}|${Object.keys(props)}` },
      ),
  }
}

/** Says that a section changes more than the clip whose values it shows. */
export const ChosenNote = ({ count }: { count: number }) =>
  count > 1 && <p className="text-[11px] text-muted">Gilt für alle {count} ausgewählten Clips.</p>
