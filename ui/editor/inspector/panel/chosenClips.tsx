import type { EditorState, PropsPatch, TimelineClip } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { useEditorSelector } from '@/ui/editor/state'
import { useClip } from './ClipContext'
import { meantWith, together } from './forAll'

export type ClipsMeant = (state: EditorState, clip: TimelineClip) => TimelineClip[]

const itself: ClipsMeant = (_, clip) => [clip]

/** For sections that work out for each of the chosen clips of some types, or its sounds, what it gets. */
export function useChosenClips(types: readonly TimelineClip['type'][], meant = itself) {
  const { clip: shown, applyEach } = useClip()
  const clip = useEditorSelector((state) => meant(state, shown)[0]!)
  const clips = useEditorSelector((state) => {
    const chosen = meantWith(state, shown).filter(({ id, type }) => id === shown.id || types.includes(type))
    return [...new Set(chosen.flatMap((one) => meant(state, one)))]
  }, shallowEqual)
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
