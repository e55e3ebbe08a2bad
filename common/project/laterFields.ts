import { without } from '@/common/basics'
import { EXTENSION_FIELDS, FILE_FIELDS } from './editorState'
import { isEarlier, PROJECT_VERSION } from './migrations'
import type { LaterFields } from './state'
import type { TimelineFile } from './timelineFile'

const IN_FILE = [
  ...FILE_FIELDS,
  ...['version', 'saved_at', 'duration', 'selectedClipIds', 'editorExtensions'],
]

/** Fields of a timeline file that no field of the project's state stands for. */
export const unknownFileFields = (file: object) => without({ ...file }, IN_FILE)

export const laterVersionOf = (version: string | undefined): string =>
  isEarlier(PROJECT_VERSION, version) ? version! : PROJECT_VERSION

export function laterFieldsOf(saved: Partial<TimelineFile>): LaterFields | undefined {
  const version = laterVersionOf(saved.version)
  const file = unknownFileFields(saved)
  const extensions = without({ ...saved.editorExtensions }, EXTENSION_FIELDS)
  const isAnything = version !== PROJECT_VERSION || Object.keys({ ...file, ...extensions }).length > 0
  return isAnything ? { version, file, extensions } : undefined
}
