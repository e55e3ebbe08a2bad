import { useEffect } from 'react'
import { globalToast } from '@/ui/shell/toast'

interface Openers {
  open: (projectPath: string) => void
  /** Shows the dialog for a new project. */
  create: () => void
}

const PROJECT_FILE = /[/\\]project\.json$/

/** Host notices of the menu can't be unsubscribed, so the page listens once for whoever shows projects. */
let opener: Openers | null = null
let isListening = false

/** Asks what it shall be, wherever the user is. */
export const makeNewProject = () => opener?.create()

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

export function useMenuProjects(open: (projectPath: string) => void, create: () => void) {
  useEffect(() => {
    listen()
    const own = { open, create }
    opener = own
    return () => {
      if (opener === own) opener = null
    }
  }, [open, create])
}
