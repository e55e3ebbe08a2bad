/*
 * Offers the clips that overlap the current one in time and show a picture, and hands back the id
 * of the chosen one.
 */
import { sharedTime, showsMedium } from '@/common/project'
import { namesOf } from '@/common/timeline'
import { useEditorSelector } from '@/ui/editor/state'
import { ChoiceRow } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'

export interface LayerControlProps {
  label: string
  value: unknown
  onChange: (value: unknown) => void
  disabled?: boolean
}

/** Chooses a clip that is to be seen at the same time, for effects that look at a second picture. */
export function LayerControl({ label, value, onChange, disabled }: LayerControlProps) {
  const { clip } = useClip()
  const tracks = useEditorSelector((state) => state.tracks)
  const layers = tracks
    .flatMap(({ clips }) => clips)
    .filter((other) => other.id !== clip.id && showsMedium(other) && sharedTime(other, clip) > 0)
  const options = [
    { value: '', label: 'Keine' },
    ...layers.map(({ id, title, name }) => ({ value: id, label: title || name || id })),
  ]
  const named = namesOf(value)
  // A value may name several clips: the first listed layer among them is selected. If none is
  // listed, the first name is kept, so that the next line can show it as missing instead of
  // falling back to "Keine".
  const chosen = layers.find(({ id }) => named.includes(id))?.id ?? named[0] ?? ''
  if (!options.some((option) => option.value === chosen)) options.push({ value: chosen, label: 'Fehlt' })
  return <ChoiceRow label={label} disabled={disabled} value={chosen} options={options} onChange={onChange} />
}
