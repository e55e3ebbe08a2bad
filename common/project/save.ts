import { MAIN_COMPOSITION_ID } from './composition'
import { type EditorState, FILE_FIELDS, type FileField, savedFields } from './editorState'
import { collectExtensionFields, type EditorExtensions } from './extensions'
import type { MediaItem } from './media'
import { neededMedia } from './mediaList'
import { PROJECT_VERSION } from './migrations'
import { withOpen } from './openComposition'

/** Thumbnails are made anew when a project opens; picked files live in the page only. */
const withoutPictures = ({ thumbnail: _thumbnail, file: _file, ...item }: MediaItem): MediaItem => item

/** What a project's timeline file takes from the editor: always the main composition, whichever is open. */
export function timelineStateOf(
  shown: EditorState,
): Pick<EditorState, FileField> & { version: string; editorExtensions: EditorExtensions } {
  const state = withOpen(shown, MAIN_COMPOSITION_ID)
  const { later } = state
  return {
    ...later?.file,
    ...savedFields(FILE_FIELDS, state),
    version: later?.version ?? PROJECT_VERSION,
    ...(state !== shown && { selectedClipId: null }),
    media: neededMedia(state).map(withoutPictures),
    editorExtensions: { ...later?.extensions, ...collectExtensionFields(state) },
  }
}
