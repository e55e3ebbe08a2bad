/*
 * Edits the three operators of a shape (trims, repeater, merging) and the order in which they are
 * stored. The order yields one collapsible section per operator, movable by dragging its header or
 * with the arrow button, and a table supplies the content. Trims live in two places, a list and a
 * single first trim, and edits that touch the first must keep both alike. Switching an operator
 * off clears its value; switching it on brings back the last one known or a default.
 */
import { type DragEvent, type ReactNode, useState } from 'react'
import type { ClipTrim } from '@/common/graphics'
import { OfOneNote, SectionHeader } from '@/ui/editor/kit'
import { alone, choicesOf, cx, SmallButton, SmallIconButton, Toggle, whileHeld } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import { useLast } from '../panel/ClipContext'
import { Caption, PropertySliderRow, SelectRow, ShapeNumberRow } from './rows'
import { movedTo, type Operator, operatorOrderOf } from './shapeEdits'
import { useShape } from './useShape'

/**
 * The modifiers section uses the same choices, so a change here shows in both menus.
 */
export const MERGE_PATH_MODES = choicesOf({
  add: 'Addieren (Vereinigung)',
  subtract: 'Subtract',
  intersect: 'Intersect',
  exclude: 'Exclude (XOR)',
})

/**
 * Cuts nothing away. It also fills the gaps of trims that lack a field.
 */
const WHOLE: ClipTrim = { start: 0, end: 100, offset: 0 }

const Note = ({ children }: { children: string }) => <p className="text-[11px] text-muted">{children}</p>

/**
 * The visible text is the same for all three operators, so the spoken label adds which one is
 * meant.
 */
const Enable = ({ of, isOn, onChange }: { of: string; isOn: boolean; onChange(isOn: boolean): void }) => (
  <Toggle
    label={<span className="text-muted text-xs">Enable</span>}
    ariaLabel={`${of}: Enable`}
    checked={isOn}
    onChange={onChange}
  />
)

const TRIM_MODES = choicesOf({ simultaneously: 'Simultaneously', individually: 'Individually' })
/**
 * The names are fields of a trim and, for the first one, also the end of a property path such as
 * trimPaths.start.
 */
const TRIM_ROWS = [
  { name: 'start', label: 'Start', max: 100, step: 0.5, unit: '%', fallback: 0 },
  { name: 'end', label: 'End', max: 100, step: 0.5, unit: '%', fallback: 100 },
  { name: 'offset', label: 'Offset', max: 360, step: 1, unit: '°', fallback: 0 },
] as const

function useTrims() {
  const { props, writeAll } = useShape()
  // A lone trimPaths is read as a list of one. The list wins wherever it exists, even when empty,
  // so switching off has to write both.
  const list = props.trimPathsArray ?? (props.trimPaths ? [props.trimPaths] : [])
  /** The first trim also stands by itself, where its keyframes are named after it. */
  const change = (next: ClipTrim[]) => writeAll({ trimPathsArray: next, trimPaths: next[0] ?? null })
  return { list, change }
}

/**
 * The first trim's numbers are edited through their property path and can have keyframes; later
 * trims have plain sliders that go through set.
 */
function TrimRows({ index }: { index: number }) {
  const { writeAll } = useShape()
  const { list, change } = useTrims()
  // Missing fields come from WHOLE, so a stored { start: 20 } reads as start 20, end 100, offset
  // 0.
  const trim = { ...WHOLE, ...list[index] }
  const set = (name: keyof ClipTrim, value: number | string) => {
    // The index must exist, as with throws outside the list. It comes from a map over the same
    // trims.
    const trimPathsArray = list.with(index, { ...trim, [name]: value })
    // A change to the first trim has to reach trimPaths as well; for later ones trimPaths stays
    // valid and is left alone.
    return index === 0 ? change(trimPathsArray) : writeAll({ trimPathsArray })
  }
  return (
    <>
      <SelectRow
        label="Mode"
        value={trim.mode ?? 'simultaneously'}
        options={TRIM_MODES}
        onChange={(mode) => set('mode', mode)}
      />
      {TRIM_ROWS.map(({ name, ...row }) =>
        index === 0 ? (
          <ShapeNumberRow key={name} path={`trimPaths.${name}`} min={0} {...row} />
        ) : (
          <PropertySliderRow
            key={name}
            min={0}
            {...row}
            value={trim[name] ?? row.fallback}
            onChange={(value) => set(name, value)}
          />
        ),
      )}
    </>
  )
}

/** Only the first trim has keyframes; the next one would take them over. */
const withoutTrim = (property: string) => (property.startsWith('trimPaths.') ? null : property)

function TrimPaths() {
  const { list, change } = useTrims()
  const { props, writeAndRename } = useShape()
  // An empty list is handed over as null, so that switching on can't bring back a list without
  // trims. With nothing to recall, one whole trim is used.
  const last = useLast('trims', list.length ? list : null) ?? [WHOLE]
  // Decides just about the note: trims can be set without an outline but have nothing to cut.
  const hasStroke = Boolean(props.strokes?.length || props.stroke)
  // Removing the first of [A, B] makes B the first, in the list and in trimPaths. The properties
  // named after trimPaths belonged to A, so they are mapped to null in the same step. Later trims
  // have none, and a plain change is enough.
  const remove = (index: number) =>
    index === 0
      ? writeAndRename({ trimPathsArray: list.slice(1), trimPaths: list[1] ?? null }, withoutTrim)
      : change(list.toSpliced(index, 1))
  return (
    <>
      <Enable of="Trim Paths" isOn={list.length > 0} onChange={(isOn) => change(isOn ? last : [])} />
      {list.length > 0 && !hasStroke && (
        <Note>Gekürzt wird die Kontur, und diese Form hat keine. Du findest sie unter „Form“.</Note>
      )}
      {list.map((_, index) => (
        <div key={index} className="flex flex-col gap-1">
          {list.length > 1 && (
            <div className="flex items-center">
              <span className="flex-1 font-medium text-xs">Trim {index + 1}</span>
              <SmallButton variant="ghost" onClick={() => remove(index)}>
                Entfernen
              </SmallButton>
            </div>
          )}
          <TrimRows index={index} />
        </div>
      ))}
    </>
  )
}

/**
 * Used when the clip has no earlier repeater to bring back.
 */
const NEW_REPEATER = {
  copies: 5,
  offset: 0,
  transform: { posX: 50, posY: 0, scaleX: 100, scaleY: 100, rotation: 0, startOpacity: 100, endOpacity: 50 },
}
/**
 * The names index the transform below, which needs the literal types that "as const" keeps.
 */
const COPY_ROWS = [
  { name: 'posX', label: 'Position X', min: -200, max: 200, unit: 'px', fallback: 0 },
  { name: 'posY', label: 'Position Y', min: -200, max: 200, unit: 'px', fallback: 0 },
  { name: 'scaleX', label: 'Scale X', min: 50, max: 150, unit: '%', fallback: 100 },
  { name: 'scaleY', label: 'Scale Y', min: 50, max: 150, unit: '%', fallback: 100 },
  { name: 'rotation', label: 'Rotation', min: -180, max: 180, unit: '°', fallback: 0 },
  { name: 'startOpacity', label: 'Start Opacity', min: 0, max: 100, unit: '%', fallback: 100 },
  { name: 'endOpacity', label: 'End Opacity', min: 0, max: 100, unit: '%', fallback: 50 },
] as const

function Repeater() {
  const { props, write } = useShape()
  // Opacities inside the transform win over those beside it. Moving any slider writes the merged
  // object: with endOpacity 20 beside it and a rotation set to 10, the new transform holds both 20
  // and 10.
  const { repeater } = props
  const last = useLast('repeater', repeater) ?? NEW_REPEATER
  // One ready-made shape keeps its opacities beside the transform.
  const transform = {
    startOpacity: repeater?.startOpacity,
    endOpacity: repeater?.endOpacity,
    ...repeater?.transform,
  }
  return (
    <>
      <Enable
        of="Repeater"
        isOn={Boolean(repeater)}
        onChange={(isOn) => write('repeater', isOn ? last : null)}
      />
      {repeater && (
        <>
          <PropertySliderRow
            label="Copies"
            min={1}
            max={50}
            value={repeater.copies ?? 5}
            onChange={(copies) => write('repeater.copies', copies)}
          />
          <Caption>Transformation pro Kopie</Caption>
          {COPY_ROWS.map(({ name, fallback, ...row }) => (
            <PropertySliderRow
              key={name}
              {...row}
              value={transform[name] ?? fallback}
              onChange={(value) => write('repeater.transform', { ...transform, [name]: value })}
            />
          ))}
        </>
      )}
    </>
  )
}

function MergePaths() {
  const { props, write } = useShape()
  // What is recalled is the whole setting, so the mode chosen before comes back with the toggle.
  const last = useLast('merge', props.mergePaths) ?? { mode: 'add' }
  return (
    <>
      <Enable
        of="Merge Paths"
        isOn={Boolean(props.mergePaths)}
        onChange={(isOn) => write('mergePaths', isOn ? last : null)}
      />
      {props.mergePaths && (
        <SelectRow
          label="Modus"
          value={props.mergePaths.mode ?? 'add'}
          options={MERGE_PATH_MODES}
          onChange={(mode) => write('mergePaths.mode', mode)}
        />
      )}
    </>
  )
}

/**
 * The Record type demands an entry for every operator. Content is a component of its own, so its
 * hooks run only while its section is open.
 */
const BLOCKS: Record<Operator, { title: string; icon: string; Content: () => ReactNode }> = {
  trimPaths: { title: 'Trim Paths', icon: 'scissors', Content: TrimPaths },
  repeater: { title: 'Repeater', icon: 'grid', Content: Repeater },
  mergePaths: { title: 'Merge Paths', icon: 'merge', Content: MergePaths },
}

/** Trims, copies and merges, in the order in which they work on the shape. */
export function OperatorsSection() {
  const { props, write } = useShape()
  // Needed out here for the plus button in the header, which works with the section closed too.
  // Adding to an empty list also switches trimming on, because the toggle reads the list's length.
  const { list: trims, change: changeTrims } = useTrims()
  const order = operatorOrderOf(props.operatorOrder)
  // Operators missing from this record are closed, so at first trims alone are open.
  const [open, setOpen] = useKept<Partial<Record<Operator, boolean>>>('shape operators', { trimPaths: true })
  const [dragged, setDragged] = useState<Operator | null>(null)
  // May keep its value after a drag. That does no harm, since the marker is drawn only while
  // dragged is set.
  const [over, setOver] = useState<Operator | null>(null)
  // The common way for both controls: a drop passes the section under the pointer as target, the
  // arrow button the neighbour above.
  const place = (name: Operator, target: Operator) => write('operatorOrder', movedTo(order, name, target))
  const drop = (event: DragEvent, target: Operator) => {
    // Keeps the browser from handling the dropped text itself.
    event.preventDefault()
    // Dropping a section on itself, or something from elsewhere, writes nothing.
    if (dragged && dragged !== target) place(dragged, target)
    // Ends the drag here as well as in onDragEnd, which also covers drags let go outside any
    // section.
    setDragged(null)
  }
  return order.map((name, index) => {
    const { title, icon, Content } = BLOCKS[name]
    return (
      <section
        key={name}
        aria-label={title}
        {...whileHeld((event: DragEvent<HTMLElement>) => {
          // Cancelling the event is what makes an element accept a drop, so foreign drags are left
          // uncancelled.
          if (!dragged) return
          event.preventDefault()
          setOver(name)
        })}
        onDrop={(event) => drop(event, name)}
        className={cx(
          'border-line border-b py-2',
          dragged === name && 'opacity-40',
          dragged && over === name && dragged !== name && 'shadow-[inset_0_2px_var(--color-accent)]',
        )}
      >
        {/* Only the header: sliders inside are dragged themselves. */}
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the arrow button does the same by keyboard */}
        <div
          draggable
          onDragStart={(event) => {
            event.dataTransfer.effectAllowed = 'move'
            // Some browsers start no drag without data. The drop reads the dragged state and not
            // this text.
            event.dataTransfer.setData('text/plain', name)
            setDragged(name)
            // Starts on the section itself, so that a target left from the last drag isn't marked.
            setOver(name)
          }}
          onDragEnd={() => setDragged(null)}
        >
          <SectionHeader
            title={title}
            icon={icon}
            className="cursor-grab"
            isOpen={Boolean(open[name])}
            onToggle={() => setOpen({ ...open, [name]: !open[name] })}
            actions={
              <>
                {index > 0 && (
                  <SmallIconButton
                    icon="arrow_upward"
                    title={`${title} nach oben`}
                    onClick={() => place(name, order[index - 1]!)}
                  />
                )}
                {name === 'trimPaths' && (
                  <SmallIconButton
                    icon="plus"
                    title="Trim Path hinzufügen"
                    onClick={alone(() => changeTrims([...trims, WHOLE]))}
                  />
                )}
              </>
            }
          />
        </div>
        {open[name] && (
          <div className="mt-2 flex flex-col gap-1">
            <OfOneNote>Gilt nur für diesen Clip.</OfOneNote>
            <Content />
          </div>
        )}
      </section>
    )
  })
}
