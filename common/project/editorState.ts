import { type FieldRule, STATE_FIELDS } from './fields'

type Fields = typeof STATE_FIELDS
type ValueOf<Field extends keyof Fields> = ReturnType<Fields[Field]['initial']>
type OptionalField = {
  [Field in keyof Fields]: undefined extends ValueOf<Field> ? Field : never
}[keyof Fields]

/** The open project in the editor. Every change makes a new record that shares what did not change. */
export type EditorState = { [Field in Exclude<keyof Fields, OptionalField>]: ValueOf<Field> } & {
  [Field in OptionalField]?: Exclude<ValueOf<Field>, undefined>
}

export type StateField = keyof Fields

type FieldWith<Rule> = { [Field in StateField]: Fields[Field] extends Rule ? Field : never }[StateField]

export type FileField = FieldWith<{ saved: 'file' }>
export type ExtensionField = FieldWith<{ saved: 'extension' }>
export type FilmField = FieldWith<{ film: true }>

const entries = Object.entries(STATE_FIELDS) as [StateField, FieldRule][]
const fieldsWith = <Field extends StateField>(fits: (rule: FieldRule) => boolean) =>
  entries.filter(([, rule]) => fits(rule)).map(([field]) => field) as Field[]

export const FILE_FIELDS = fieldsWith<FileField>(({ saved }) => saved === 'file')
export const EXTENSION_FIELDS = fieldsWith<ExtensionField>(({ saved }) => saved === 'extension')
export const FILM_FIELDS = fieldsWith<FilmField>(({ film }) => film === true)
/** What a person would miss. */
export const CONTENT_FIELDS = fieldsWith(({ kind }) => kind === 'content')
/** What people look at and have chosen, which is no work. */
export const LOOK_FIELDS = fieldsWith(({ kind }) => kind !== 'content')
/** How a project is looked at; the file keeps it, too. How media come into it is decided for all who open it. */
export const VIEW_FIELDS = fieldsWith(({ kind, saved }) => kind === 'view' && saved !== undefined).filter(
  (field) => field !== 'ingestSettings',
)
/** What undo leaves as it is now. */
export const KEPT_FIELDS = fieldsWith(({ kind }) => kind === 'view' || kind === 'session')

/** The value as saved, or a fresh one where it is missing or of another kind: files come from everywhere. */
export function savedOrInitial<Field extends StateField>(field: Field, saved: unknown): EditorState[Field] {
  const initial = (STATE_FIELDS[field] as FieldRule<EditorState[Field]>).initial()
  if (saved === undefined || saved === null) return initial as EditorState[Field]
  const isOther =
    initial !== undefined &&
    initial !== null &&
    (typeof saved !== typeof initial || Array.isArray(saved) !== Array.isArray(initial))
  return (isOther ? initial : saved) as EditorState[Field]
}

export const savedFields = <Field extends StateField>(
  fields: readonly Field[],
  saved: { readonly [Name in Field]?: unknown },
) =>
  Object.fromEntries(fields.map((field) => [field, savedOrInitial(field, saved[field])])) as unknown as Pick<
    EditorState,
    Field
  >
