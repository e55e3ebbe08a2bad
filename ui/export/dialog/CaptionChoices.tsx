import { FIELD_LABEL_CLASS, LabeledRow, SegmentedControl, Toggle } from '@/ui/shell/kit'
import type { CaptionFormat } from '../captions'
import type { CaptionWish } from '../captions/modes'

const FORMATS: Readonly<Record<CaptionFormat, string>> = {
  srt: 'Für die meisten Programme und Seiten',
  vtt: 'Für Webseiten',
  scc: 'Für das Fernsehen (CEA-608)',
  mcc: 'Für das Fernsehen (CEA-708)',
}
const CHOICES = Object.entries(FORMATS).map(([format, title]) => ({
  value: format as CaptionFormat,
  label: format.toUpperCase(),
  title,
}))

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
            options={CHOICES}
            disabled={disabled}
            onChange={(beside) => onChange({ ...wish, beside })}
          />
        </LabeledRow>
      )}
    </section>
  )
}
