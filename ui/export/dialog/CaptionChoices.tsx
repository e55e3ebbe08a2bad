import { FIELD_LABEL_CLASS, Toggle } from '@/ui/shell/kit'
import type { CaptionFormat } from '../captions'
import type { CaptionWish } from './film'

interface CaptionChoicesProps {
  wish: CaptionWish
  /** Of the file beside the film. */
  format: CaptionFormat
  /** Titles stay in the picture. */
  canHide: boolean
  canEmbed: boolean
  disabled: boolean
  onChange: (wish: CaptionWish) => void
}

/** How captions leave with the film: any of these ways, also several. */
export function CaptionChoices({ wish, format, canHide, canEmbed, disabled, onChange }: CaptionChoicesProps) {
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
        label={`Untertitel als ${format.toUpperCase()}-Datei neben dem Video speichern`}
        checked={beside !== null}
        disabled={disabled}
        onChange={(isWanted) => onChange({ ...wish, beside: isWanted ? format : null })}
      />
    </section>
  )
}
