import { useEffect } from 'react'
import { firstFreeName } from '@/common/names'
import { editorSettings } from '@/ui/settings'
import { globalToast } from '@/ui/shell/toast'

interface Openers {
  open: (projectPath: string) => void
}

const PROJECT_FILE = /[/\\]project\.json$/

/** Host notices of the menu can't be unsubscribed, so the page listens once for whoever shows projects. */
let opener: Openers | null = null
let isListening = false

export async function makeNewProject() {
  if (!opener) return
  const { projectAPI } = globalThis.desktopApi!
  const { projects } = await projectAPI.listAll()
  const names = new Set(projects.map(({ name }) => name))
  const answer = await projectAPI.create(
    firstFreeName('Neues Projekt', (name) => names.has(name)),
    { fps: Number(editorSettings.get('project.defaultFps')) || 30 },
  )
  if (answer.success) opener?.open(answer.projectPath)
  else globalToast.error(answer.error)
}

function listen() {
  const api = globalThis.desktopApi
  if (isListening || !api) return
  isListening = true
  api.project.onLoaded(({ path }) => {
    if (PROJECT_FILE.test(path)) opener?.open(path.replace(PROJECT_FILE, ''))
    else globalToast.warning('Diese Datei ist kein Projekt. Wähle die Datei „project.json“ in seinem Ordner.')
  })
}

/** Shows another project in place of the open one. */
export const openOtherProject = (projectPath: string) => opener?.open(projectPath)

/** Opens what the menu asks for. */
export function useMenuProjects(open: (projectPath: string) => void) {
  useEffect(() => {
    listen()
    const own = { open }
    opener = own
    return () => {
      if (opener === own) opener = null
    }
  }, [open])
}
