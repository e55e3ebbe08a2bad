import { filmState } from '@/common/editing'
import type { EditorState } from '@/common/project'
import { loadProjectState, type ProjectApi } from './load'
import { editorOf } from './open'

/** The film of a project as it is at this moment, whichever composition its editor shows, also without an editor. */
export const readFilm = async (projectPath: string, api?: ProjectApi): Promise<EditorState> =>
  filmState(editorOf(projectPath)?.state() ?? (await loadProjectState(projectPath, api)).state)
