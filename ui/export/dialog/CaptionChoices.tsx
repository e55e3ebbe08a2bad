import { FIELD_LABEL_CLASS, LabeledRow, SegmentedControl, Toggle } from '@/ui/shell/kit'
import type { CaptionFormat } from '../captions'
import type { CaptionWish } from '../captions/modes'

const FORMATS: { value: CaptionFormat; label: string; title: string }[] = [
  { value: 'srt', label: 'SRT', title: 'Für die meisten Programme und Seiten' },
  { value: 'vtt', label: 'VTT', title: 'Für Webseiten' },
  { value: 'scc', label: 'SCC', title: 'Für das Fernsehen (CEA-608)' },
  { value: 'mcc', label: 'MCC', title: 'Für das Fernsehen (CEA-708)' },
]

interface CaptionChoicesProps {
  wish: CaptionWish
  /** Titles stay in the picture. */
  canHide: boolean
  canEmbed: boolean
  disabled: boolean
  onChange: (wish: CaptionWish) => void
}

/** How captions leave with the film: any of these ways, also several. */
export function CaptionChoices({ wish, canHide, canEmbed, disabled, onChange }: CaptionChoicesProps) {
  const { inPicture, inside, beside } = wish
  return (
    <section>
      <h3 className={FIELD_LABEL_CLASS}>Untertitel</h3>
      {canHide && (
        <Toggle
          label="Untertitel fest im Bild"
          checked={inPicture}
          disabled={disabled}
          onChange={(inPicture) => onChange({ ...wish, inPicture })}
        />
      )}
      {canEmbed && (
        <Toggle
          label="Untertitel im Video, zum Einschalten"
          checked={inside}
          disabled={disabled}
          onChange={(inside) => onChange({ ...wish, inside })}
        />
      )}
      <Toggle
        label={`Untertitel als ${(beside ?? 'srt').toUpperCase()}-Datei neben dem Video speichern`}
        checked={beside !== null}
        disabled={disabled}
        onChange={(isWanted) => onChange({ ...wish, beside: isWanted ? 'srt' : null })}
      />
      {beside && (
        <LabeledRow label="Art der Untertiteldatei">
          <SegmentedControl
            ariaLabel="Art der Untertiteldatei"
            value={beside}
            options={FORMATS}
            disabled={disabled}
            onChange={(beside) => onChange({ ...wish, beside })}
          />
        </LabeledRow>
      )}
    </section>
  )
}
