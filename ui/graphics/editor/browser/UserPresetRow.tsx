/*
 * Shows one saved preset with a summary of its contents and lets it be applied or deleted by mouse
 * or keyboard. It only reports what was asked for; the owner does the work and says through
 * canApply whether applying is possible, either true or the reason against it.
 */
import { counted } from '@/common/basics'
import type { UserGraphicPreset, Verdict } from '@/common/graphics'
import { consume, Icon, SmallIconButton } from '@/ui/shell/kit'

/**
 * Kinds with nothing in them drop out: two effects, no styles and one animator give two parts with
 * a dot between them. If all are empty, the joined text is empty and the fallback shows.
 */
const presetSummary = ({ effects, styles, textAnimators = [] }: UserGraphicPreset): string =>
  [
    effects.length > 0 && counted(effects.length, 'Effekt', 'Effekte'),
    styles.length > 0 && counted(styles.length, 'Stil', 'Stile'),
    textAnimators.length > 0 && counted(textAnimators.length, 'Animator', 'Animatoren'),
  ]
    .filter(Boolean)
    .join(' · ') || 'leer'

interface UserPresetRowProps {
  preset: UserGraphicPreset
  canApply: Verdict
  onApply: () => void
  onDelete: () => void
}

export function UserPresetRow({ preset, canApply, onApply, onDelete }: UserPresetRowProps) {
  return (
    <li>
      {/* biome-ignore lint/a11y/useSemanticElements: a button can't hold the buttons of the row */}
      <div
        role="button"
        tabIndex={0}
        aria-label={preset.name}
        title="Doppelklick: auf Auswahl am Zeitpunkt der Zeitmarke anwenden"
        onDoubleClick={(event) => {
          // Calls onApply even while canApply holds a reason, so the owner has to handle a refusal
          // itself.
          if (!(event.target as Element).closest('button')) onApply()
        }}
        onKeyDown={(event) => {
          // Enter on the focused delete button must not apply the preset too.
          if (event.target !== event.currentTarget) return
          // While applying is refused, Enter falls through unconsumed; Delete works regardless.
          if (event.key === 'Enter' && canApply === true) onApply()
          else if (event.key === 'Delete') onDelete()
          else return
          consume(event)
        }}
        className="flex h-8 cursor-default items-center gap-1.5 rounded-md px-1 text-xs -outline-offset-2 hover:bg-text/5"
      >
        <Icon name="animation" size={14} className="shrink-0 text-muted" />
        <span className="min-w-0 flex-1 truncate">{preset.name}</span>
        <span className="max-w-[45%] truncate text-[11px] text-muted">{presetSummary(preset)}</span>
        <SmallIconButton
          icon="play_arrow"
          iconSize={16}
          title={canApply === true ? 'Auf Auswahl anwenden' : canApply}
          aria-label="Anwenden"
          disabled={canApply !== true}
          onClick={onApply}
          className="size-6!"
        />
        <SmallIconButton
          icon="delete"
          iconSize={15}
          title="Vorgabe löschen"
          onClick={onDelete}
          className="size-6!"
        />
      </div>
    </li>
  )
}
