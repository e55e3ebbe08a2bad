import { MAIN_COMPOSITION_ID } from './composition'
import { type EditorState, EXTENSION_FIELDS, type ExtensionField, savedOrInitial } from './editorState'

/** Saved beside the timeline's own fields; the host stores them untouched. */
export type EditorExtensions = Partial<Pick<EditorState, ExtensionField>>

/** What a project saves under `editorExtensions`. */
export function collectExtensionFields(state: EditorState): EditorExtensions {
  const fields = EXTENSION_FIELDS.filter((field) => field !== 'compositions' && state[field] !== undefined)
  // The main composition is the timeline itself.
  const nested = state.compositions.filter((composition) => composition.id !== MAIN_COMPOSITION_ID)
  return {
    ...Object.fromEntries(fields.map((field) => [field, state[field]])),
    ...(nested.length && { compositions: nested }),
  }
}

/** Every field as saved, or its default where the project is older than the field; nested compositions apart. */
export function loadExtensionFields(
  saved: Partial<Record<ExtensionField, unknown>> | null | undefined,
): Omit<Pick<EditorState, ExtensionField>, 'compositions'> {
  const fields = EXTENSION_FIELDS.filter((field) => field !== 'compositions')
  return Object.fromEntries(
    fields
      .map((field) => [field, savedOrInitial(field, saved?.[field])])
      .filter(([, value]) => value !== undefined),
  )
}
