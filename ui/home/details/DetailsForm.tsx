/*
 * Draws the editable form of a folder's details from the box descriptions in fields.ts, and keeps
 * no copy of the details itself. Each edit goes up as a function of the newest details instead of
 * a finished value. An edit inside an entry passes from its input through replace to the list,
 * from there to the form, and then to the owner of the draft. That way a change that arrives late,
 * such as pictures that had to be copied first, is applied on top of what was typed meanwhile.
 */
import type { ReactNode } from 'react'
import { type ProjectDetails, valueAt } from '@/common/details'
import { Button, Icon, SelectField } from '@/ui/shell/kit'
import { EntityPictures, type EntityPicturesProps } from './EntityPictures'
import { FieldInput } from './FieldInput'
import {
  CAMERA,
  ENTITIES,
  type Entity,
  type EntityBox,
  type FieldBox,
  NOTE,
  OVERVIEW,
  WORLD,
  withValue,
} from './fields'

const Box = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="flex flex-col gap-3 rounded-xl border border-line p-4">
    <h3 className="text-[13px] font-semibold">{title}</h3>
    {children}
  </section>
)

/**
 * Serves the whole details as well as a single entry: the paths are relative to the record that is
 * given, such as 'world.rules' for the details or 'status.note' for an entry. The same path reads
 * the value and names the place to set.
 */
const inputsOf = (record: object, fields: FieldBox['fields'], set: (path: string, value: unknown) => void) =>
  fields.map((field) => (
    <FieldInput
      key={field.path}
      field={field}
      value={valueAt(record, field.path)}
      onChange={(value) => set(field.path, value)}
    />
  ))

interface DetailsFormProps extends Pick<EntityPicturesProps, 'folder' | 'onCopying'> {
  details: ProjectDetails
  /**
   * Takes a function from the current details to the next ones; it has to return a new object and
   * leave the given one as it is.
   */
  onChange: (change: (details: ProjectDetails) => ProjectDetails) => void
}

export function DetailsForm({ folder, details, onChange, onCopying }: DetailsFormProps) {
  // The edit is worked out from the details known when it is applied, not from those of this
  // render, so two edits in a row don't undo each other.
  const box = ({ title, fields }: FieldBox) => (
    <Box title={title}>
      <div className="grid grid-cols-2 gap-3">
        {inputsOf(details, fields, (path, value) => onChange((known) => withValue(known, path, value)))}
      </div>
    </Box>
  )
  return (
    <>
      {box(OVERVIEW)}
      {box(WORLD)}
      {ENTITIES.map((entities) => (
        <Box key={entities.key} title={entities.title}>
          <DetailsEntityList
            {...{ folder, onCopying }}
            box={entities}
            entries={details[entities.key]}
            onChange={(change) =>
              onChange((known) => ({ ...known, [entities.key]: change(known[entities.key]) }))
            }
          />
        </Box>
      ))}
      {box(CAMERA)}
      <p className="text-xs text-muted">
        Folgen, Chronik und offene Fäden schreibt jedes Auto-Video selbst fort; sie stehen in der Leseansicht.
      </p>
    </>
  )
}

interface EntityListProps extends Pick<EntityPicturesProps, 'folder' | 'onCopying'> {
  box: EntityBox
  entries: readonly Entity[]
  onChange: (change: (entries: readonly Entity[]) => Entity[]) => void
}

/**
 * What is left in pictures, the folder and onCopying, is only passed on to the pictures of each
 * entry.
 */
function DetailsEntityList({ box, entries, onChange, ...pictures }: EntityListProps) {
  // Finds the entry by its id and not by its position: a late change still meets the right one
  // after another was removed, and changes nothing if its own entry is gone.
  const replace = (id: string, change: (entry: Entity) => Entity) =>
    onChange((known) => known.map((entry) => (entry.id === id ? change(entry) : entry)))
  const set = (id: string, path: string, value: unknown) =>
    replace(id, (entry) => withValue(entry, path, value))
  return (
    <div className="flex flex-col gap-1.5">
      {entries.map((entry) => (
        <details
          key={entry.id}
          // Opened once: it must not fold up with the first letter of its name.
          ref={(block) => {
            // React calls this inline ref again after each render, with null in between. A
            // nameless entry is therefore opened each time; from the first letter on the block is
            // left alone and keeps the state it has, since no open prop is set.
            if (block && entry.name === '') block.open = true
          }}
          className="rounded-lg bg-text/4 open:pb-3"
        >
          <summary className="flex h-9 items-center gap-2 px-3 text-[13px]">
            <Icon name="chevron_right" size={16} className="text-muted in-open:rotate-90" />
            {entry.name || '(ohne Namen)'} · {entry.status.state}
          </summary>
          <div className="grid grid-cols-2 gap-3 px-3 pt-1">
            {inputsOf(entry, box.fields, (path, value) => set(entry.id, path, value))}
            <div className="flex flex-col gap-1 text-xs text-muted">
              Status
              <SelectField
                aria-label="Status"
                value={entry.status.state}
                options={box.states}
                onChange={({ target }) => set(entry.id, 'status.state', target.value)}
              />
            </div>
            <FieldInput
              field={{ label: 'Seit Folge', kind: 'line' }}
              value={entry.status.since ?? ''}
              onChange={(value) => {
                // Reads the leading whole number: '12' and '12a' both give 12, while an empty text
                // or 'abc' gives NaN. That is stored as null, which the input shows as empty.
                const since = Number.parseInt(String(value), 10)
                set(entry.id, 'status.since', Number.isNaN(since) ? null : since)
              }}
            />
            {inputsOf(entry, [NOTE], (path, value) => set(entry.id, path, value))}
            <EntityPictures
              {...pictures}
              id={entry.id}
              name={entry.name}
              images={entry.images}
              onChange={(change) =>
                replace(entry.id, (known) => ({ ...known, images: change(known.images) }))
              }
            />
            <Button
              variant="ghost"
              className="col-span-full justify-self-end text-error!"
              onClick={() => onChange((known) => known.filter(({ id }) => id !== entry.id))}
            >
              Entfernen
            </Button>
          </div>
        </details>
      ))}
      <Button
        variant="secondary"
        className="self-start"
        onClick={() => onChange((known) => [...known, box.make()])}
      >
        + {box.add}
      </Button>
    </div>
  )
}
