import type { FileFilter, OpenFileOptions } from '@/common/dialogs'

const FRAME_KEY = 'frame_'
const frameKey = (clipId: string, frame: number) => `${FRAME_KEY}${clipId}_${frame}`
const NOT_HERE = 'Diese Seite läuft nicht in der Desktop-App.'

const nothing = () => {}
const refuse = () => Promise.reject(new Error('File System access only available in Desktop App'))

/** Hands a text to the user as a file. */
export function downloadText(name: string, text: string, type: string) {
  const address = URL.createObjectURL(new Blob([text], { type }))
  const link = document.createElement('a')
  link.href = address
  link.download = name
  link.click()
  setTimeout(() => URL.revokeObjectURL(address), 10_000)
}

function acceptedTypes(filters?: FileFilter[]): string {
  const extensions = filters?.flatMap((filter) => filter.extensions) ?? []
  return extensions.length > 0 ? extensions.map((extension) => `.${extension}`).join(',') : '*'
}

function pickFiles(options: OpenFileOptions = {}): Promise<{ canceled: boolean; filePaths: string[] }> {
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = acceptedTypes(options.filters)
  input.multiple = options.properties?.includes('multiSelections') ?? false
  return new Promise((resolve) => {
    const answer = () => {
      const filePaths = [...(input.files ?? [])].map((file) => file.name)
      resolve({ canceled: filePaths.length === 0, filePaths })
    }
    input.addEventListener('change', answer)
    input.addEventListener('cancel', answer)
    input.click()
  })
}

/** What a plain browser can do in the host's place. */
export const browserSide = {
  project: {
    async save(data: { projectName?: string }) {
      downloadText(
        `project-${data.projectName || 'untitled'}.veproj`,
        JSON.stringify(data, null, 2),
        'application/json',
      )
      return { success: true, browser: true }
    },
    onLoaded: nothing,
    onSave: nothing,
    async listProjects() {
      console.warn('[Browser] Project listing not available')
      return { success: false, error: NOT_HERE, projects: [] }
    },
  },
  fs: { readFile: refuse, writeFile: refuse, copyFile: refuse },
  dialog: { openFile: pickFiles },
  cache: {
    async saveFrame(clipId: string, frame: number, dataUrl: string) {
      try {
        localStorage.setItem(frameKey(clipId, frame), dataUrl)
        return { success: true, browser: true }
      } catch {
        return { success: false, error: 'Der Speicher des Browsers ist voll.' }
      }
    },
    async loadFrame(clipId: string, frame: number) {
      const stored = localStorage.getItem(frameKey(clipId, frame))
      if (stored === null) return { success: false, error: 'Frame not found' }
      return { success: true, data: stored.replace(/^data:image\/[\w+.-]+;base64,/, '') }
    },
    async clear() {
      for (const key of Object.keys(localStorage)) if (key.startsWith(FRAME_KEY)) localStorage.removeItem(key)
      return { success: true }
    },
  },
  system: {
    getInfo: async () => ({ platform: navigator.platform, userAgent: navigator.userAgent, browser: true }),
    getPath: async () => null,
  },
  menu: { onNewProject: nothing, onSaveProject: nothing, onExport: nothing, onMediaImport: nothing },
  env: { isDesktop: false, platform: typeof navigator === 'undefined' ? '' : navigator.platform },
}
