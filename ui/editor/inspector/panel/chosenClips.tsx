import type { EditorState, PropsPatch, TimelineClip } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { meantWith } from '@/ui/editor/kit'
import { useEditorSelector } from '@/ui/editor/state'
import { useClip } from './ClipContext'
import { together } from './forAll'

export type ClipsMeant = (state: EditorState, clip: TimelineClip) => TimelineClip[]

const itself: ClipsMeant = (_, clip) => [clip]

type Types = readonly TimelineClip['type'][]

/** The shown clip and all others of some types that are chosen with it, or their sounds. */
export function chosenClips(state: EditorState, shown: TimelineClip, types: Types, meant = itself) {
  const chosen = meantWith(state, shown).filter(({ id, type }) => id === shown.id || types.includes(type))
  return [...new Set(chosen.flatMap((one) => meant(state, one)))]
}

/** For sections that work out for each of them what it gets. */
export function useChosenClips(types: Types, meant = itself) {
  const { clip: shown, applyEach } = useClip()
  const clip = useEditorSelector((state) => meant(state, shown)[0]!)
  const clips = useEditorSelector((state) => chosenClips(state, shown, types, meant), shallowEqual)
  return {
    clip,
    clips,
    changeProps: (props: PropsPatch) =>
      applyEach(
        together(clips.map(({ id: clipId }) => ({ type: 'UPDATE_CLIP_PROPS', payload: { clipId, props } }))),
        { merge: `props|${clips.map(({ id }) => id)}|${Object.keys(props)}` },
      ),
  }
}
