/*
 * Edits the list of path modifiers of a shape: add, remove, reorder and set their numbers. A table
 * describes the kinds, and both the cards and the menu for adding are built from it, so a new kind
 * with plain sliders needs an entry there and no other change here. Cards never alter the list
 * they get; they pass a changed copy up, and the section writes it whole.
 */
import type { PathModifierEntry } from '@/common/graphics'
import { SearchableSection } from '@/ui/editor/kit'
import { SmallIconButton } from '@/ui/shell/kit'
import { MERGE_PATH_MODES } from './OperatorsSection'
import { PropertySliderRow, SelectRow } from './rows'
import { useShape } from './useShape'

/**
 * Two defaults can differ on purpose. A twist whose angle is missing shows 0, but a newly added
 * one starts at 45.
 */
type Row = [
  name: string,
  label: string,
  range: [min: number, max: number, step: number],
  unit: string,
  /** Drawn where it is missing. */
  unset: number,
  /** Of a new one, if that is to be seen at once. */
  initial?: number,
]

/** A stored 0 means what is usual, so this stands for nothing. */
const NOTHING = 0.001

/**
 * Shared by both wiggle kinds, so their range and default stay the same.
 */
const SEED: Row = ['seed', 'Seed', [1, 999, 1], '', 42]

/**
 * The keys are stored as the modifier's type and the row names as keys of its params, so renaming
 * either cuts the link to saved clips.
 */
const KINDS: Readonly<Record<string, { label: string; rows: readonly Row[] }>> = {
  zigZag: {
    label: 'Zig Zag',
    rows: [
      ['ridges', 'Ridges', [2, 40, 1], '', 8],
      ['amplitude', 'Amplitude', [1, 100, 1], 'px', 15],
    ],
  },
  offsetPath: { label: 'Offset Path', rows: [['amount', 'Amount', [-100, 100, 1], 'px', 0, 10]] },
  puckerBloat: { label: 'Pucker & Bloat', rows: [['amount', 'Amount', [-100, 100, 1], '%', 0, 30]] },
  twist: {
    label: 'Twist',
    rows: [
      ['angle', 'Angle', [-360, 360, 1], '°', 0, 45],
      ['center', 'Center', [0, 100, 1], '%', 50],
    ],
  },
  roundCorners: { label: 'Round Corners', rows: [['radius', 'Radius', [0, 200, 1], 'px', 10]] },
  wigglePaths: {
    label: 'Wiggle Paths',
    rows: [['size', 'Size', [0, 100, 1], 'px', 10], ['speed', 'Speed', [0, 10, 0.1], '', 1], SEED],
  },
  wiggleTransform: {
    label: 'Wiggle Transform',
    rows: [
      ['positionAmount', 'Position', [0, 200, 1], 'px', 0, 20],
      ['rotationAmount', 'Rotation', [0, 180, 1], '°', 0, 15],
      ['scaleAmount', 'Scale', [0, 100, 1], '%', 0, 10],
      SEED,
    ],
  },
  mergePaths: { label: 'Merge Paths', rows: [] },
}

interface CardProps {
  modifiers: PathModifierEntry[]
  /**
   * Must lie within modifiers; the section takes it from a map over the same list.
   */
  index: number
  onChange(modifiers: PathModifierEntry[]): void
}

function ModifierCard({ modifiers, index, onChange }: CardProps) {
  const modifier = modifiers[index]!
  const { type, params } = modifier
  // A type that the table doesn't know still gets a card under its raw name, without sliders, so
  // it can be moved or removed.
  const { label, rows } = KINDS[type] ?? { label: type, rows: [] }
  // Replaces one parameter of one modifier and keeps the rest. Sliders send NOTHING for 0:
  // dragging to 0 stores 0.001, which the slider shows as 0 again.
  const change = (name: string, value: number | string) =>
    onChange(modifiers.with(index, { ...modifier, params: { ...params, [name]: value } }))
  // Swaps two neighbours: for [a, b] with index 0 and to 1, the first with gives [b, b] and the
  // second [b, a]. At either end modifiers[to] is undefined, so no button appears.
  const move = (icon: string, title: string, to: number) =>
    modifiers[to] && (
      <SmallIconButton
        icon={icon}
        title={title}
        onClick={() => onChange(modifiers.with(index, modifiers[to]!).with(to, modifier))}
      />
    )
  return (
    <article aria-label={label} className="flex flex-col gap-1 rounded-lg bg-surface-2 px-2.5 py-1.5">
      <header className="flex items-center gap-0.5">
        <h4 className="min-w-0 flex-1 truncate font-medium text-xs">{label}</h4>
        {move('arrow_upward', 'Move Up', index - 1)}
        {move('arrow_downward', 'Move Down', index + 1)}
        <SmallIconButton
          icon="close"
          title="Entfernen"
          onClick={() => onChange(modifiers.toSpliced(index, 1))}
        />
      </header>
      {rows.map(([name, text, [min, max, step], unit, unset]) => (
        <PropertySliderRow
          key={name}
          label={text}
          {...{ min, max, step, unit }}
          value={params?.[name] === NOTHING ? 0 : Number(params?.[name] ?? unset)}
          onChange={(value) => change(name, value || NOTHING)}
        />
      ))}
      {type === 'mergePaths' && (
        <SelectRow
          label="Modus"
          value={String(params?.mode ?? 'add')}
          options={MERGE_PATH_MODES}
          onChange={(mode) => change('mode', mode)}
        />
      )}
    </article>
  )
}

/** What bends the outline, one after the other. */
export function ModifiersSection() {
  const { props, write } = useShape()
  // Anything but a list counts as empty; the first modifier added then replaces it with a list.
  const modifiers = Array.isArray(props.modifiers) ? props.modifiers : []
  const set = (next: PathModifierEntry[]) => write('modifiers', next)
  return (
    <SearchableSection title="Pfad-Modifikatoren" icon="gesture" badge={modifiers.length || undefined}>
      {modifiers.map((_, index) => (
        <ModifierCard key={index} modifiers={modifiers} index={index} onChange={set} />
      ))}
      <SelectRow
        label="Hinzufügen"
        value=""
        placeholder="Wählen…"
        icon="plus"
        options={Object.entries(KINDS).map(([value, { label }]) => ({ value, label }))}
        onChange={(type) => {
          // A row of five entries has no initial, so the default takes its unset value: ridges
          // start at 8, while the amount of an offset path starts at 10 and not 0.
          const params = KINDS[type]!.rows.map(([name, , , , unset, initial = unset]) => [name, initial])
          // New modifiers go to the end and so work last. Merge paths has no rows and begins with
          // empty params, for which its menu shows "add".
          set([...modifiers, { type, params: Object.fromEntries(params) }])
        }}
      />
    </SearchableSection>
  )
}
