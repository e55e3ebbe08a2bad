import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'

export interface RunStateFs {
  exists(path: string): Promise<boolean>
  /** Null for what can't be read. */
  readFile(path: string): Promise<Uint8Array | null>
  writeFile(path: string, data: string | Uint8Array | ArrayBuffer): Promise<unknown>
  mkdir(path: string): Promise<unknown>
  listDir(path: string): Promise<string[]>
}

/** Null outside of the application. */
export function createDefaultFs(): RunStateFs | null {
  if (!globalThis.desktopApi?.fs) return null
  const { fs } = desktop()
  return {
    exists: async (path) => (await fs.exists(path)).exists,
    async readFile(path) {
      const answer = await fs.readFile(path)
      return answer.success ? new Uint8Array(answer.data) : null
    },
    writeFile: async (path, data) => orThrow(await fs.writeFile(path, data)),
    mkdir: async (path) => orThrow(await fs.mkdir(path, { recursive: true })),
    listDir: async (path) => (await fs.listDir(path)).entries,
  }
}

const joined = (...parts: string[]) => parts.filter(Boolean).join('/').replace(/\/+/g, '/')

export const manifestDir = (projectPath: string): string => joined(projectPath, 'assets/media/autovideo')
export const manifestPath = (projectPath: string, runId: string): string =>
  joined(manifestDir(projectPath), `run_${runId}.json`)
/** What a run makes and tries, apart from the project's media. */
export const runFolder = (projectPath: string, runId: string): string =>
  joined(manifestDir(projectPath), runId)
export const referencesDir = (projectPath: string, runId: string): string =>
  joined(runFolder(projectPath, runId), 'refs')
