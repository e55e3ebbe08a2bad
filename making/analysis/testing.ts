import type { Vdm2Record } from '@/common/analysis'

export interface AskedAnalysis {
  jobId: string
  source: string
  mediaId: string
  baseRecord?: string
  only?: string[]
  skip?: string[]
}

const textBytes = (text: string) => new TextEncoder().encode(text)

/** A host with an engine that finds what a test says, and files that last as long as the test. */
export function analysingHost(found: () => Vdm2Record = () => ({})) {
  const files = new Map<string, string>()
  const asked: AskedAnalysis[] = []
  /** When files were last changed, by their path. */
  const modified: Record<string, number> = {}
  // Raising a path's entry makes the file look changed to both stat and the next record.
  const modifiedAt = (path: string) => modified[path] ?? 1000
  const nothing = () => {}
  const api = {
    fs: {
      stat: async (path: string) => ({ success: true, size: 7, mtimeMs: modifiedAt(path), isFile: true }),
      mkdir: async () => ({ success: true }),
      async writeFile(path: string, text: string) {
        files.set(path, text)
        return { success: true }
      },
      // Reports a missing file in its answer, whereas readRecord below throws, so callers meet
      // both kinds of failure.
      async readFile(path: string) {
        const text = files.get(path)
        return text === undefined
          ? { success: false, error: 'ENOENT' }
          : { success: true, data: textBytes(text) }
      },
    },
    system: { getPath: async () => '/user' },
    vdm2: {
      status: async () => ({
        runtime: { isReady: true, hearsSpeech: false, downloadBytes: 0, speechBytes: 0 },
      }),
      ensureRuntime: async () => ({}),
      onProgress: () => nothing,
      onLog: () => nothing,
      writeArtifact: async () => ({ path: '/report', bytes: 1 }),
      async analyze(request: AskedAnalysis) {
        // Noted before the wait, so a test can see a request while it is still running.
        asked.push(request)
        // The short pause keeps the analysis pending, which lets calls overlap as they would with
        // a real engine.
        await new Promise((resolve) => setTimeout(resolve, 5))
        const keptPath = `/user/vdm2/keep/${request.mediaId}/vdm2.json`
        const outDir = `/user/analysis/${request.mediaId}`
        const jsonPath = `${outDir}/vdm2.json`
        const record = found()
        // The stages asked for win over those in the record, and shots and music stand in when
        // neither names any.
        const stages = request.only ?? Object.keys(record.stages ?? { shots: 1, music: 1 })
        const run = {
          stagesPlanned: ['probe', ...stages],
          stagesCompleted: stages,
          reusedStages: request.baseRecord ? stages : [],
        }
        // Not a hash of the content but the path in hex, filled up with zeros to 64 digits. The
        // path "a" ends in 61, and of a long path only the last 32 bytes count.
        const sha256 = Buffer.from(request.source).toString('hex').padStart(64, '0').slice(-64)
        const source = { sha256, modified_ms: modifiedAt(request.source) }
        // Values in the given record's run override the made-up ones, so a test can set cancelled
        // or its own stages. The source is set last and replaces any in the record.
        for (const path of [jsonPath, keptPath])
          files.set(path, JSON.stringify({ ...record, run: { ...run, ...record.run }, source }))
        return { jsonPath, keptPath, outDir, summary: {}, cancelled: record.run?.cancelled }
      },
      async readRecord({ jsonPath }: { jsonPath: string }) {
        const text = files.get(jsonPath)
        if (text === undefined) throw new Error('ENOENT')
        return textBytes(text)
      },
    },
  }
  return { api, asked, files, modified }
}

/** What pages keep in their storage. */
export function memoryStorage() {
  const values = new Map<string, string>()
  // A missing key gives null and not undefined, as browser storage does.
  return {
    clear: () => values.clear(),
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => void values.set(key, value),
  }
}
