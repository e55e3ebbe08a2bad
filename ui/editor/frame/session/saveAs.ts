import { asFolderName, takenNames, uniqueProjectName } from '@/common/names'
import { type EditorState, timelineStateOf } from '@/common/project'
import { inWords } from '@/common/reasons'
import { desktop } from '@/host/bridge'
import { askText, whileNothingIsEdited } from '@/ui/editor/kit'
import type { EditorContextValue } from '@/ui/editor/state'
import { openOtherProject } from '@/ui/menu'
import { globalToast } from '@/ui/shell/toast'
import type { ProjectSaver } from '../project/saver'

interface Work extends Pick<EditorContextValue, 'getState' | 'view'> {
  saver: ProjectSaver<EditorState>
}

async function namesInUse(): Promise<string[]> {
  const listed = await desktop().projectAPI.listAll()
  return takenNames(listed.success ? listed : null)
}

/** Goes on in a copy under another name; the old project stays as it is saved. */
export async function saveAs({ getState, saver, view }: Work) {
  const { projectName } = getState()
  const wished = await askText({
    title: 'Speichern unter',
    text: 'Das Projekt wird mit allen Medien kopiert; du arbeitest in der Kopie weiter.',
    label: 'Name',
    value: asFolderName(uniqueProjectName(`${projectName} Kopie`, await namesInUse())),
    confirmLabel: 'Speichern',
  })
  const name = asFolderName(wished ?? '')
  if (!name) return
  if (!(await saver.save(true))) return saveElsewhere(name, { getState, saver, view })
  const path = view.get().currentProjectPath
  if (!path) return
  try {
    // What was edited meanwhile would stay behind in the old project.
    const copied = await whileNothingIsEdited('Projekt wird kopiert…', (watching) =>
      desktop().projectAPI.duplicate({ projectPath: path, name }, watching),
    )
    if (copied) openOtherProject(copied.projectPath)
  } catch (error) {
    globalToast.error(`Speichern fehlgeschlagen: ${inWords(error)}`)
  }
}

/** The project's own disk takes nothing: the work goes on in a place of the user's choice. */
async function saveElsewhere(name: string, { getState, saver, view }: Work) {
  const [parentPath] = await desktop().dialog.openFile({
    title: 'Anderer Ort für das Projekt',
    buttonLabel: 'Hier speichern',
    properties: ['openDirectory', 'createDirectory'],
  })
  if (!parentPath) return
  const state = getState()
  const created = await desktop().projectAPI.create(name, {
    projectType: view.get().projectManifest?.project_type,
    fps: state.fps,
    parentPath,
    keepCurrentProject: true,
  })
  const saved = created.success
    ? await desktop().timelineAPI.save(
        created.projectPath,
        timelineStateOf({ ...state, projectName: name }),
        true,
      )
    : created
  if (!created.success || !saved.success) {
    globalToast.error(`Speichern fehlgeschlagen: ${saved.success ? '' : saved.error}`)
    return
  }
  saver.markClean(getState())
  openOtherProject(created.projectPath)
}
