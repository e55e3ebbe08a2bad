import { useEffect, useState } from 'react'
import { counted } from '@/common/basics'
import { looseSeries } from '@/making/auto'
import { ChoiceRow } from '@/ui/shell/kit'
import { CHOICE_CLASS, type RowProps } from './rows'

const NEW = ''
const HINT =
  'Welche Serie weitergeht. Wer im Text „nächste Folge“ schreibt, setzt die passende auch ohne Auswahl fort.'

export type LooseSeries = Awaited<ReturnType<typeof looseSeries>>

/** The series that lie in no folder. */
export function useLooseSeries(isMaking: boolean): LooseSeries {
  const [series, setSeries] = useState<LooseSeries>([])
  // A film that was in the making may have been an episode.
  useEffect(() => {
    if (!isMaking) void looseSeries().then(setSeries)
  }, [isMaking])
  return series
}

export const seriesTitle = ({ title }: LooseSeries[number]): string => title || 'Ohne Titel'

/** The series without a folder that the film goes on with. */
export function SeriesRow({ brief, series, onChange, disabled }: RowProps & { series: LooseSeries }) {
  if (series.length === 0) return null
  const current = series.find(({ id }) => id === brief.seriesId)
  return (
    <ChoiceRow
      label="Serie"
      title={HINT}
      width="w-64"
      className={CHOICE_CLASS}
      disabled={disabled}
      value={current?.id ?? NEW}
      options={[
        { value: NEW, label: 'Neue Serie' },
        ...series.map((row) => ({
          value: row.id,
          label: seriesTitle(row),
          hint: counted(row.episodes, 'Folge', 'Folgen'),
        })),
      ]}
      onChange={(value) => onChange({ seriesId: value || null })}
    />
  )
}
