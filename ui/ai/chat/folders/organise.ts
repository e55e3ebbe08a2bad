import { recordsIn, textIn } from '@/common/basics'
import type { ListedProjectFolder, ProjectFolderRecord } from '@/common/project'
import { inWords } from '@/common/reasons'
import { editorOf } from '@/making/world/projects'
import { loadProjects, projectFolders } from '@/ui/projects'
import { allNamed, findNamed } from './names'
import { askFolderPlan, folderPlanEntries, MOST_FOLDERS } from './plan'

/** A request that may be about folders of projects. */
export const FOLDER_REQUEST_PATTERN = /(?<![\p{L}\p{N}])(?:folders?(?![\p{L}\p{N}])|ordner|projekt-?ordner)/iu

const MOST_TRIES = 50
/** Its editor could save nothing any more. */
const IS_OPEN = 'Das Projekt ist gerade offen. Verschiebe es auf der Startseite.'

async function createFolderWithFreeName(name: string, kind: 'series' | 'style') {
  for (let number = 1; ; number++) {
    const answer = await projectFolders.create(number === 1 ? name : `${name} (${number})`, { kind })
    const isTaken = !answer.success && /existiert bereits|already exists/i.test(answer.error ?? '')
    if (!isTaken || number === MOST_TRIES) return answer
  }
}

/** Does what a request wants done with folders; null when it wants nothing of the kind. */
export async function organizeProjectFolders(text: string, onCreate: () => void, ask = askFolderPlan) {
  const api = globalThis.desktopApi?.projectAPI
  if (!api?.folders || !FOLDER_REQUEST_PATTERN.test(text)) return null
  const [known, { projects = [] }] = await Promise.all([projectFolders.reload(), api.listAll()])
  const plan = await ask(text, { folders: known, projects })
  if (!plan) return null

  const entries = folderPlanEntries(plan)
  const moves = recordsIn(plan.move)
  const created: (ProjectFolderRecord | ListedProjectFolder)[] = []
  const moved: string[] = []
  const errors: string[] = []
  if (entries.length > 0) onCreate()
  for (const { name, kind } of entries.slice(0, MOST_FOLDERS)) {
    const answer = await createFolderWithFreeName(name, kind)
    if (answer.success) created.push(answer.folder)
    else errors.push(`„${name}“: ${inWords(answer.error) || 'nicht erstellt'}`)
  }
  if (entries.length > MOST_FOLDERS)
    errors.push(`Auf einmal entstehen höchstens ${MOST_FOLDERS} Ordner, der Rest fehlt noch`)

  const folders = [...created, ...known]
  for (const { project, folder } of moves) {
    const target = findNamed(folders, folder)
    const meant = allNamed(projects, project)
    if (!target || meant.length === 0)
      errors.push(`Verschieben „${project || '?'}“ → „${folder || '?'}“: nicht gefunden`)
    else
      for (const { name, path } of meant) {
        const answer = editorOf(path)
          ? { success: false, error: IS_OPEN }
          : await projectFolders.moveProject(path, target.path)
        if (answer.success) moved.push(`${name} → ${target.name}`)
        else errors.push(`„${name}“: ${inWords(answer.error) || 'nicht verschoben'}`)
      }
  }
  // What went wrong is told once, where it was asked for.
  projectFolders.forgetError()
  // What is left of the request may work in a project that has moved.
  if (moved.length > 0) await loadProjects()

  // The next film goes there.
  const useFolder = plan.use_folder ? findNamed(folders, plan.use_folder) : null
  // What else the request asks for.
  const rest = textIn(plan.rest)
  const isIdle = created.length + moved.length + errors.length === 0 && !useFolder
  return isIdle ? null : { created, moved, useFolder, rest, errors }
}

export type FolderOutcome = NonNullable<Awaited<ReturnType<typeof organizeProjectFolders>>>
