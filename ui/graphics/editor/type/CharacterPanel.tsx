/*
 * Shows and edits the character style of the selected texts in three sections: font, size with
 * spacing, and paint. One call of useTextPanelTargets supplies the sections with the same targets,
 * shared values and setter. Most edits go through that setter, which writes to each editable text,
 * while font and weight take their own way through textFontEdits. A value on which the texts
 * differ is passed on as mixed instead of passing off the first text's value as common.
 */
import { TEXT_FIELD_LABELS, TEXT_LINE_HEIGHT, type TextStyle, textFieldEditorSpec } from '@/common/graphics'
import { CollapsibleSection, FontPicker } from '@/ui/editor/kit'
import { choicesOf, LabeledRow, SegmentedControl, SelectField, SmallIconButton, Toggle } from '@/ui/shell/kit'
import { CAPS_OPTIONS, ColorValueEditor, textFontEdits, WeightSelect } from '../properties'
import { TextNumberRow } from './TextNumberRow'
import { TextPanelFrame } from './TextPanelFrame'
import { isFieldAnimated, type TextPanel, useTextPanelTargets } from './targets'

/**
 * Handed to set as a function, not as a number, so that each text gets the spacing from its own
 * size at the current time. With the 120 % that the labels name, sizes 40 and 60 become 48 and 72.
 */
const automatic = ({ size }: TextStyle) => size * TEXT_LINE_HEIGHT

function FontSection({ targets, styles, shared, locked, compId, set, run, getDoc }: TextPanel) {
  const edits = textFontEdits(run, getDoc)
  // Locked texts are left out here, because these font edits bypass set, which would otherwise
  // skip them.
  const ids = targets.editable.map(({ id }) => id)
  const italic = TEXT_FIELD_LABELS.italic
  // Italic is a button with three states: a click on a mixed selection makes the texts italic, and
  // only when they all are does a click take it away. Font and weight picks do nothing without a
  // composition id.
  return (
    <CollapsibleSection title="Schrift">
      <LabeledRow label={TEXT_FIELD_LABELS.font} className="min-h-7!">
        <div className="w-40">
          <FontPicker
            compact
            value={shared.font.value}
            mixed={shared.font.mixed}
            locked={locked}
            onPick={(font) => compId && void edits.pickFont(compId, ids, font)}
          />
        </div>
      </LabeledRow>
      <LabeledRow label={TEXT_FIELD_LABELS.weight} className="min-h-7!">
        <WeightSelect
          name={TEXT_FIELD_LABELS.weight}
          fonts={styles.map(({ font }) => font)}
          weight={shared.weight.mixed ? null : shared.weight.value}
          locked={locked}
          onPick={(weight) => compId && void edits.pickWeight(compId, ids, weight)}
        />
      </LabeledRow>
      <LabeledRow label={italic} className="min-h-7!">
        <SmallIconButton
          icon="format_italic"
          iconSize={16}
          active={shared.italic.value && !shared.italic.mixed}
          aria-pressed={shared.italic.mixed ? 'mixed' : shared.italic.value}
          aria-label={italic}
          title={shared.italic.mixed ? `${italic}: gemischt` : italic}
          disabled={locked}
          onClick={() => set('italic', shared.italic.mixed || !shared.italic.value)}
        />
      </LabeledRow>
      <LabeledRow label={TEXT_FIELD_LABELS.caps} className="min-h-7!">
        <SelectField
          fullWidth={false}
          aria-label={TEXT_FIELD_LABELS.caps}
          className="h-6! w-40 rounded-md! px-2! text-xs!"
          value={shared.caps.mixed ? null : shared.caps.value}
          placeholder="—"
          disabled={locked}
          options={CAPS_OPTIONS}
          onChange={({ target }) => set('caps', target.value)}
        />
      </LabeledRow>
    </CollapsibleSection>
  )
}

function SizeSection({ targets, shared, locked, set }: TextPanel) {
  const rows = { shared, set, disabled: locked }
  // One text with keys on this field is enough to count as animated.
  const isAnimated = isFieldAnimated(targets.shown, 'leading')
  const { leading, size } = shared
  // Auto is on only if the texts agree on 'auto' and none has keys for the spacing. For a mixed
  // selection the switch therefore stands at off, and turning it on sets 'auto' for the editable
  // texts.
  const isAuto = !isAnimated && !leading.mixed && leading.value === 'auto'
  // Turning Auto off stores the computed number, so the lines stay where they were. With keys, a
  // number is stored in either case. While the value is 'auto', the number row shows the computed
  // spacing; two automatic texts of different size agree on 'auto' but not on that number, hence
  // the extra check of size.mixed. The row's own props must follow the spread of rows, or its
  // disabled would be overridden.
  return (
    <CollapsibleSection title="Größe und Abstände">
      <TextNumberRow {...rows} field="size" />
      <LabeledRow label={TEXT_FIELD_LABELS.leading} className="min-h-7!">
        <Toggle
          label={<span className="text-xs">Auto</span>}
          title="Automatisch: 120 % des Schriftgrads"
          checked={isAuto}
          disabled={locked}
          onChange={(auto) => set('leading', auto && !isAnimated ? 'auto' : automatic)}
        />
      </LabeledRow>
      <TextNumberRow
        {...rows}
        label="Abstand"
        field="leading"
        spec={{ ...textFieldEditorSpec('leading'), zeroLabel: undefined }}
        value={leading.value === 'auto' ? size.value * TEXT_LINE_HEIGHT : leading.value}
        mixed={leading.mixed || (leading.value === 'auto' && size.mixed)}
        disabled={locked || isAuto}
        title={isAuto ? 'Auto ausschalten, um den Wert zu bearbeiten' : undefined}
      />
      {isAnimated && (
        <p className="text-[11px] text-muted">
          Animiert – Auto setzt den Wert (120 % des Schriftgrads) als Key
        </p>
      )}
      <TextNumberRow {...rows} field="tracking" />
      <TextNumberRow {...rows} field="baselineShift" />
    </CollapsibleSection>
  )
}

function PaintSection({ shared, locked, set }: TextPanel) {
  // Passes on the editor's coalesce key; if that is undefined, set falls back to its own key for
  // the field.
  const colour = (field: 'color' | 'strokeColor') => (
    <ColorValueEditor
      name={TEXT_FIELD_LABELS[field]}
      value={shared[field].value}
      mixed={shared[field].mixed}
      locked={locked}
      set={(value, coalesceKey) => set(field, value, coalesceKey)}
    />
  )
  // Holds a boolean: true stands for 'over' and false for 'under', and the change handler turns
  // the choice back into a boolean. Mixed is tested first, since value is then just that of the
  // first text.
  const order = shared.strokeOverFill
  return (
    <CollapsibleSection title="Fläche und Kontur">
      {colour('color')}
      {colour('strokeColor')}
      <TextNumberRow field="strokeWidth" shared={shared} set={set} disabled={locked} />
      <LabeledRow label="Kontur" className="min-h-7!">
        <SegmentedControl
          ariaLabel="Kontur"
          className="h-7!"
          disabled={locked}
          value={order.mixed ? '' : order.value ? 'over' : 'under'}
          options={choicesOf({ over: 'Über der Fläche', under: 'Darunter' })}
          onChange={(value) => set('strokeOverFill', value === 'over')}
        />
      </LabeledRow>
    </CollapsibleSection>
  )
}

/** Font, size and colours of the selected texts. */
export function CharacterPanel() {
  const panel = useTextPanelTargets()
  // The frame leaves out its children when no text is selected, so the sections never render with
  // the undefined values that sharedStyle gives for an empty list.
  return (
    <TextPanelFrame title="Zeichen" icon="text_fields" targets={panel.targets}>
      <FontSection {...panel} />
      <SizeSection {...panel} />
      <PaintSection {...panel} />
    </TextPanelFrame>
  )
}
