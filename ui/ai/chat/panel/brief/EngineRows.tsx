/*
 * Renders the form rows for the film's format, its video model, its image model and the film look.
 * The rows keep no state: they show what the brief holds and hand a change to onChange as a
 * partial brief, which the caller has to merge. AUTOMATIC stands in the lists where the brief
 * holds null, so it is translated on the way in and again on the way out. The engine facts come
 * ready from the caller, while the image options are worked out here on each render.
 */
import { videoEngineById } from '@/common/generation'
import { ChoiceRow, Dropdown, Icon, LabeledRow, Toggle } from '@/ui/shell/kit'
import { AUTOMATIC, type EngineFacts, type HasKey, imageOptions, ratioOptions, videoOptions } from './engines'
import { CHOICE_CLASS, type RowProps } from './rows'

const DRAWS =
  'Zeichnet für jeden Clip ein Startbild und je ein Referenzbild pro Figur — das hält Figuren und Look über alle Clips gleich.'
const FILM_LOOK =
  'An: Startbilder (Qwen-Image-Edit) und lokale Wan-Clips bekommen den gelernten Kino-Look (Licht, Farben, Details der Beispielvideos). Gleiche Renderzeit. Aus: das Modell wie bisher.'

/**
 * The missing engine has to be tested first: engineFacts leaves the problem empty in that case
 * too, so the second test alone would go on to read the caveat of null.
 */
function engineHint({ engine, problem }: EngineFacts): string {
  if (!engine) return 'Kein passendes Videomodell — prüfe die API-Keys.'
  if (!problem) return `Erzeugt die bewegten Clips. ${engine.caveat}`
  return `${engine.name}: ${problem}. Der Lauf bricht damit sofort ab — wähle ein anderes Modell oder „Automatisch".`
}

interface EngineRowsProps extends RowProps {
  facts: EngineFacts
  hasKey: HasKey
}

/** The film's format, and the model that makes its clips. */
export const EngineRows = ({ brief, onChange, disabled, facts, hasKey }: EngineRowsProps) => (
  <>
    <ChoiceRow
      label="Format"
      title="Bildformat des fertigen Videos."
      placeholder="Kein Videomodell konfiguriert"
      className={CHOICE_CLASS}
      disabled={disabled}
      value={brief.ratioId}
      options={ratioOptions(brief.ratioId, hasKey)}
      onChange={(ratioId) => onChange({ ratioId })}
    />
    <LabeledRow label="Video">
      {facts.problem && <Icon name="warning" size={16} className="text-warning" />}
      <Dropdown
        aria-label="Video"
        title={engineHint(facts)}
        width="w-80"
        className={CHOICE_CLASS}
        disabled={disabled}
        errored={Boolean(facts.problem)}
        value={brief.engineId ?? AUTOMATIC}
        options={videoOptions(brief, facts)}
        onChange={({ value }) => onChange({ engineId: value === AUTOMATIC ? null : value })}
      />
    </LabeledRow>
  </>
)

/** The model that draws the pictures from which clips start. */
export function ImageRow({ brief, onChange, disabled, hasKey }: Omit<EngineRowsProps, 'facts'>) {
  const { engine, options } = imageOptions(brief, hasKey)
  // The engine is the one that would really draw, also under AUTOMATIC, so the title describes a
  // concrete model even when the brief names none.
  const title = engine
    ? `${DRAWS} ${engine.desc}${engine.refImages ? '' : ' Kann keine Referenzbilder verwenden.'}`
    : 'Kein Bildmodell verfügbar — die Clips entstehen nur aus Text und können unterschiedlich aussehen.'
  return (
    <ChoiceRow
      label="Bild"
      title={title}
      width="w-80"
      className={CHOICE_CLASS}
      disabled={disabled}
      value={brief.imageModelId ?? AUTOMATIC}
      options={options}
      onChange={(value) => onChange({ imageModelId: value === AUTOMATIC ? null : value })}
    />
  )
}

export function FilmLookRow({ brief, onChange, disabled }: RowProps) {
  // Without a chosen engine the row stays, and so it does for a local one. An id that is not in
  // the catalogue hides it like a remote engine. Hiding leaves brief.styleLora as it was.
  if (brief.engineId && !videoEngineById(brief.engineId)?.local) return null
  return (
    <Toggle
      label="Filmlook"
      title={FILM_LOOK}
      className="min-h-8! text-muted text-xs!"
      disabled={disabled}
      checked={brief.styleLora}
      onChange={(styleLora) => onChange({ styleLora })}
    />
  )
}
