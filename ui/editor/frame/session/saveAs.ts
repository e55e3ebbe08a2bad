import { asFolderName, takenNames, uniqueProjectName } from '@/common/names'
import { type EditorState, timelineStateOf } from '@/common/project'
import { inWords } from '@/common/reasons'
import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'
import { askConfirm, whileNothingIsEdited } from '@/ui/editor/kit'
import type { EditorContextValue } from '@/ui/editor/state'
import { openOtherProject } from '@/ui/menu'
import { madeNowIn } from '@/ui/projects'
import { globalToast } from '@/ui/shell/toast'
import type { ProjectSaver } from '../project/saver'

interface Work extends Pick<EditorContextValue, 'getState' | 'view'> {
  saver: ProjectSaver<EditorState>
}

/** Asks for a name and a folder; at first the one that all projects lie in. */
async function askPlace(projectName: string): Promise<{ place: string; name: string } | null> {
  const listed = await desktop().projectAPI.listAll()
  const taken = takenNames(listed.success ? listed : null)
  const name = asFolderName(uniqueProjectName(`${projectName} Kopie`, taken))
  const place = await desktop().dialog.saveFile({
    title: 'Projekt mit allen Medien speichern unter',
    buttonLabel: 'Speichern',
    defaultPath: listed.success && listed.root ? `${listed.root}/${name}` : name,
  })
  return place ? { place, name: place.split(/[\\/]/).at(-1)! } : null
}

/** Goes on in a copy at another place; the old project stays as it is saved. */
export async function saveAs({ getState, saver, view }: Work) {
  const { currentProjectPath: old } = view.get()
  const made = old && madeNowIn(old)
  const text = `${made} Sonst kommt es in das alte Projekt und fehlt in der Kopie.`
  const question = { title: 'Es entsteht noch etwas', text, confirmLabel: 'Trotzdem kopieren' }
  if (made && !(await askConfirm(question))) return
  const wanted = await askPlace(getState().projectName)
  if (!wanted) return
  // Its own disk may take nothing, or nobody may change it.
  const isSaved = (view.get().currentProjectPath && !saver.isDirty()) || (await saver.save(false))
  const { currentProjectPath: projectPath, projectManifest } = view.get()
  if (!projectPath) return
  const { projectAPI, timelineAPI } = desktop()
  /** Without its disk, a project goes on with media that are found again when that is back. */
  const begin = async () => {
    const { name, place } = wanted
    const options = { projectType: projectManifest?.project_type, fps: getState().fps, place }
    return orThrow(await projectAPI.create(name, { ...options, keepCurrentProject: true }))
  }
  try {
    // What was edited meanwhile would stay behind in the old project.
    const copy = await whileNothingIsEdited('Projekt wird kopiert…', async (watching) => {
      const isThere = isSaved || (await desktop().fs.exists(projectPath)).exists
      const made = await (isThere ? projectAPI.duplicate({ projectPath, ...wanted }, watching) : begin())
      if (isSaved) return made
      const state = timelineStateOf({ ...getState(), projectName: wanted.name })
      orThrow(await timelineAPI.save(made.projectPath, state, true))
      saver.markClean(getState())
      return made
    })
    if (!copy) return
    const away = 'away' in copy ? copy.away : []
    if (away.length > 0)
      globalToast.warning(
        `In der Kopie fehlen Medien, deren Datenträger gerade nicht da sind: ${away.join(', ')}.`,
        12_000,
      )
    openOtherProject(copy.projectPath)
  } catch (error) {
    globalToast.error(`Speichern fehlgeschlagen: ${inWords(error)}`)
  }
}
