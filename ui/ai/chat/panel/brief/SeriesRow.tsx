import { useEffect, useState } from 'react'
import { counted } from '@/common/basics'
import { looseSeries } from '@/making/auto'
import { Dropdown, LabeledRow } from '@/ui/shell/kit'
import { CHOICE_CLASS, type RowProps } from './rows'

const NEW = ''
const HINT =
  'Welche Serie weitergeht. Wer im Text „nächste Folge“ schreibt, setzt die passende auch ohne Auswahl fort.'

/** The series without a folder that the film goes on with. */
export function SeriesRow({ brief, onChange, disabled }: RowProps) {
  const [series, setSeries] = useState<Awaited<ReturnType<typeof looseSeries>>>([])
  // A film that was in the making may have been an episode.
  useEffect(() => {
    if (!disabled) void looseSeries().then(setSeries)
  }, [disabled])
  if (series.length === 0) return null
  const current = series.find(({ id }) => id === brief.seriesId)
  return (
    <LabeledRow label="Serie">
      <Dropdown
        aria-label="Serie"
        title={HINT}
        width="w-64"
        className={CHOICE_CLASS}
        disabled={disabled}
        value={current?.id ?? NEW}
        options={[
          { value: NEW, label: 'Neue Serie' },
          ...series.map(({ id, title, episodes }) => ({
            value: id,
            label: title || 'Ohne Titel',
            hint: counted(episodes, 'Folge', 'Folgen'),
          })),
        ]}
        onChange={({ value }) => onChange({ seriesId: value || null })}
      />
    </LabeledRow>
  )
}
