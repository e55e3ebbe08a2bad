import { asFolderName, takenNames, uniqueProjectName } from '@/common/names'
import { inWords } from '@/common/reasons'
import { desktop } from '@/host/bridge'
import { globalToast } from '@/ui/shell/toast'
import { whileAtWork } from './atWork'
import { loadProjects } from './list'

interface KeptState {
  projectPath: string
  /** Its name among the project's versions. */
  version: string
  /** Stands behind the name of the new project. */
  kind?: 'mein Stand' | 'anderer Stand'
}

/** Makes a project of its own, with all media, out of a state that gave way to another one. */
async function makeProjectOf(state: KeptState): Promise<void> {
  const { projectPath, version, kind = 'mein Stand' } = state
  const { projectAPI, timelineAPI } = desktop()
  globalToast.info('Der Stand wird mit allen Medien kopiert…')
  try {
    const kept = await timelineAPI.load(projectPath, version)
    if (!kept.success) throw new Error(kept.error)
    const listed = await projectAPI.listAll()
    const taken = takenNames(listed.success ? listed : null)
    // The folder of a renamed project keeps its first name.
    const name = asFolderName(uniqueProjectName(`${kept.timeline.projectName ?? 'Projekt'} (${kind})`, taken))
    const copy = await projectAPI.duplicate({ projectPath, name })
    const saved = await timelineAPI.save(copy.projectPath, kept.timeline, true)
    if (!saved.success) {
      // It still has the state of the others.
      await projectAPI.delete(copy.projectPath, { force: true })
      throw new Error(saved.error)
    }
    await loadProjects()
    globalToast.success(`Der Stand ist jetzt das Projekt „${name}“.`)
  } catch (error) {
    // The copy may have needed more room than there was.
    globalToast.warning(`Aus dem Stand wurde kein Projekt: ${inWords(error)}`, 0, ownProjectOf(state))
  }
}

/** For the message that tells where the state lies: in the application nothing else opens it. */
export const ownProjectOf = (state: KeptState) => ({
  label: 'Eigenes Projekt daraus machen',
  run: () => void whileAtWork(state.projectPath, () => makeProjectOf(state)),
})

const OTHER_KEPT =
  'Im Projekt lag inzwischen ein anderer Stand. Es gilt deiner, der andere liegt dort als Sicherung.'

/** Tells of what others have saved since the project was opened here, as after this computer slept. */
export const tellOtherKept = (projectPath: string, version: string | undefined) =>
  version && globalToast.warning(OTHER_KEPT, 0, ownProjectOf({ projectPath, version, kind: 'anderer Stand' }))
