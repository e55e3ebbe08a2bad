import { EXTENSION_FIELDS, FILE_FIELDS } from './editorState'
import { isEarlier, PROJECT_VERSION } from './migrations'
import type { LaterFields } from './state'
import type { TimelineFile } from './timelineFile'

const IN_FILE = new Set<string>([
  ...FILE_FIELDS,
  ...['version', 'saved_at', 'duration', 'selectedClipIds', 'editorExtensions'],
])
const IN_EXTENSIONS = new Set<string>(EXTENSION_FIELDS)

const unknownIn = (record: object | null | undefined, known: ReadonlySet<string>) =>
  Object.fromEntries(Object.entries(record ?? {}).filter(([name]) => !known.has(name)))

/** Fields of a timeline file that no field of the project's state stands for. */
export const unknownFileFields = (file: object) => unknownIn(file, IN_FILE)

export const laterVersionOf = (version: string | undefined): string =>
  isEarlier(PROJECT_VERSION, version) ? version! : PROJECT_VERSION

export function laterFieldsOf(saved: Partial<TimelineFile>): LaterFields | undefined {
  const version = laterVersionOf(saved.version)
  const file = unknownFileFields(saved)
  const extensions = unknownIn(saved.editorExtensions, IN_EXTENSIONS)
  const isAnything = version !== PROJECT_VERSION || Object.keys({ ...file, ...extensions }).length > 0
  return isAnything ? { version, file, extensions } : undefined
}
