// The files of a project in memory, for tests of runs.
import type { RunStateFs } from './files'

export function filesInMemory(files: Record<string, string | Uint8Array> = {}) {
  const fs: RunStateFs = {
    exists: async (path) => path in files,
    async readFile(path) {
      const data = files[path]
      return data === undefined ? null : typeof data === 'string' ? new TextEncoder().encode(data) : data
    },
    async writeFile(path, data) {
      files[path] = typeof data === 'string' ? data : new Uint8Array(data)
    },
    mkdir: async () => {},
    listDir: async (folder) =>
      Object.keys(files).flatMap((path) =>
        path.startsWith(`${folder}/`) ? [path.slice(folder.length + 1)] : [],
      ),
  }
  return { fs, files }
}

/** As the application answers for them. */
export const asDesktopFs = (fs: RunStateFs) => ({
  exists: async (path: string) => ({ exists: await fs.exists(path) }),
  readFile: async (path: string) => ({ success: true, data: await fs.readFile(path) }),
  async writeFile(path: string, data: string) {
    await fs.writeFile(path, data)
    return { success: true }
  },
  mkdir: async () => ({ success: true }),
  listDir: async (path: string) => ({ entries: await fs.listDir(path) }),
})
