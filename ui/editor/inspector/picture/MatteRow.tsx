import { actionWith } from '@/common/editing'
import { sharedTime, type TimelineClip } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { matteIdsOf, namesOf } from '@/common/timeline'
import { OfOneNote } from '@/ui/editor/kit'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { ChoiceRow, choicesOf } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'

const TYPES: { value: NonNullable<TimelineClip['trackMatteType']>; label: string }[] = choicesOf({
  alpha: 'Deckkraft',
  'alpha-inverted': 'Deckkraft, umgekehrt',
  luma: 'Helligkeit',
  'luma-inverted': 'Helligkeit, umgekehrt',
})

const NONE = ''

/** Which other clip cuts this one out, and by what of its picture. */
export function MatteRow() {
  const { clip } = useClip()
  const { apply } = useEditor()
  const current = namesOf(clip.trackMatteSource)[0] ?? NONE
  // Only what is seen at the same time can cut it out.
  const others = useEditorSelector(
    ({ tracks }) =>
      tracks
        .filter(({ type }) => type !== 'audio')
        .flatMap(({ clips }) => clips)
        .filter((other) => other.id === current || (other.id !== clip.id && sharedTime(other, clip) > 0)),
    shallowEqual,
  )
  const set = (sourceClipId: string | null) => {
    // Two that cut each other out would both be gone.
    const freed = others.filter((one) => one.id === sourceClipId && matteIdsOf(one).includes(clip.id))
    apply([
      ...freed.map(({ id }) => actionWith('SET_TRACK_MATTE', { clipId: id, sourceClipId: null })),
      { type: 'SET_TRACK_MATTE', payload: { clipId: clip.id, sourceClipId, type: clip.trackMatteType } },
    ])
  }
  if (others.length === 0 && !current) return null
  return (
    <>
      <ChoiceRow
        label="Schablone"
        title="Ein anderer Clip schneidet diesen aus und ist selbst nicht zu sehen"
        className="h-7! w-44"
        width="w-52"
        value={current}
        options={[
          { value: NONE, label: 'Keine' },
          ...others.map(({ id, title, type }) => ({ value: id, label: title || type })),
        ]}
        onChange={(value) => set(value || null)}
      />
      {current && (
        <ChoiceRow
          label="Nach"
          aria-label="Art der Schablone"
          className="h-7! w-44"
          width="w-52"
          value={clip.trackMatteType ?? 'alpha'}
          options={TYPES}
          onChange={(type) => apply([actionWith('SET_TRACK_MATTE', { clipId: clip.id, type })])}
        />
      )}
      <OfOneNote>Die Schablone gilt nur für diesen Clip.</OfOneNote>
    </>
  )
}
