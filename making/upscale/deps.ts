import { withStop } from '@/common/async'
import { toLocalMediaUrl, type UpscaleJob } from '@/common/media'
import { type HandlerResult, orThrow } from '@/common/results'
import { type DesktopApi, desktop, type Section } from '@/host/bridge'
import { type PersistedMedium, persistFileToProject, persistSection } from '@/making/world/media'

export interface UpscaleDeps {
  extractVideoClip: DesktopApi['ffmpegEncodeAPI']['extractVideoClip']
  upscaleVideo(
    piece: { base64: string; mimeType: string },
    options: { width: number; height: number; signal?: AbortSignal },
  ): Promise<{ url: string }>
  releaseGpu(): Promise<unknown>
  probe(path: string): Promise<{ width?: number; height?: number; duration?: number; fps?: number } | null>
  upscaleAvailable(): Promise<boolean>
  upscaleStream?(
    job: UpscaleJob,
    options: { signal?: AbortSignal; onProgress?: (fraction: number) => void },
  ): Promise<{ path: string }>
  /** Takes a finished file into the project; null when that fails. */
  persist(projectPath: string, path: string): Promise<PersistedMedium | null>
  /** Puts a result that the page has into a temporary file. */
  saveTemp(address: string, name: string): Promise<string>
  deleteTemp(path: string): Promise<unknown>
  /** Size and time of a file: what tells two of one name apart. */
  identify(path: string): Promise<{ size: number; mtimeMs: number } | null>
  readIndex(projectPath: string): Promise<unknown>
  writeIndex(projectPath: string, entries: readonly unknown[]): Promise<void>
  cutFile(projectPath: string, path: string, section: Section): Promise<PersistedMedium>
  joinChunks(
    paths: string[],
    sound: Section & { audioPath: string },
  ): Promise<HandlerResult<{ path: string }>>
}

const indexFile = (projectPath: string) => `${projectPath}/assets/media/video/upscaled-index.json`

export function buildUpscaleDeps(): UpscaleDeps {
  const { ffmpegEncodeAPI, ffmpeg, fs, system, qwen } = desktop()
  return {
    deleteTemp: (path) => fs.deleteTemp(path).catch(() => {}),
    extractVideoClip: ffmpegEncodeAPI.extractVideoClip,
    async upscaleVideo(piece, options) {
      const { explainLocalModel, refreshLocalAvailability, upscaleVideo } = await import(
        '@/making/generation'
      )
      await refreshLocalAvailability()
      const { code, message } = explainLocalModel('upscale-x2')
      if (code === 'model-missing') throw new Error(message!)
      return upscaleVideo(piece, options)
    },
    releaseGpu: () => qwen.releaseGpu(),
    async probe(path) {
      const facts = await ffmpeg.getMetadata(path)
      return facts.success ? facts : null
    },
    upscaleAvailable: () => ffmpegEncodeAPI.upscaleAvailable().catch(() => false),
    async upscaleStream(job, { signal, onProgress }) {
      const { withGpuLane } = await import('@/making/generation')
      return withGpuLane(
        'Hochskalierung',
        async () => {
          const stopListening = ffmpegEncodeAPI.onUpscaleProgress(({ frames, total }) => {
            if (total && !signal?.aborted) onProgress?.(Math.min(1, frames / total))
          })
          const work = () => ffmpegEncodeAPI.upscaleStream(job).finally(stopListening)
          return orThrow(await withStop(signal, () => ffmpegEncodeAPI.cancelUpscale(), work), 'kein Ergebnis')
        },
        { signal },
      )
    },
    persist: (projectPath, path) => persistFileToProject(projectPath, path, 'video', 'ai-upscaled'),
    async saveTemp(address, name) {
      const response = await fetch(address)
      if (!response.ok) throw new Error(`Teil nicht lesbar (${response.status})`)
      const folder = (await system.getPath('temp')).replaceAll('\\', '/')
      const path = `${folder}/zq-upchunk-${name}-${Date.now()}.mp4`
      orThrow(await fs.writeFile(path, await response.arrayBuffer()), 'Teil nicht gespeichert')
      return path
    },
    async identify(path) {
      const facts = await fs.stat(path)
      return facts.success ? { size: facts.size, mtimeMs: Math.round(facts.mtimeMs) } : null
    },
    async readIndex(projectPath) {
      const read = await fs.readFile(indexFile(projectPath))
      return read.success ? JSON.parse(new TextDecoder().decode(read.data)) : []
    },
    async writeIndex(projectPath, entries) {
      orThrow(await fs.writeFile(indexFile(projectPath), JSON.stringify(entries, null, 1)), 'not written')
    },
    cutFile: (projectPath, path, section) =>
      persistSection(projectPath, path, { ...section, keepAudio: true }, 'ai-upscaled'),
    joinChunks: ffmpegEncodeAPI.joinVideoChunks,
  }
}

export const addressOf = (path: string): string => toLocalMediaUrl(path)!
