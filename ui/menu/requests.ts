import { useEffect } from 'react'
import { createOffer } from '@/common/store'
import { globalToast } from '@/ui/shell/toast'

interface Openers {
  open: (projectPath: string) => void
  /** Shows the dialog for a new project. */
  create: () => void
}

const PROJECT_FILE = /[/\\]project\.json$/

/** Host notices of the menu can't be unsubscribed, so the page listens once for whoever shows projects. */
const openers = createOffer<Openers>()
let isListening = false

/** Asks what it shall be, wherever the user is. */
export const makeNewProject = () => openers.get()?.create()

function listen() {
  const api = globalThis.desktopApi
  if (isListening || !api) return
  isListening = true
  api.project.onLoaded(({ path }) => {
    if (PROJECT_FILE.test(path)) openers.get()?.open(path.replace(PROJECT_FILE, ''))
    else globalToast.warning('Diese Datei ist kein Projekt. Wähle die Datei „project.json“ in seinem Ordner.')
  })
}

/** Shows another project in place of the open one. */
export const openOtherProject = (projectPath: string) => openers.get()?.open(projectPath)

export function useMenuProjects(open: (projectPath: string) => void, create: () => void) {
  useEffect(() => {
    listen()
    return openers.offer({ open, create })
  }, [open, create])
}
