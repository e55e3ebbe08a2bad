/*
 * Answers two requests from the pages to load something from the web: one returns the bytes in
 * memory, the other writes them to a file of a project. Both refuse an address that isn't HTTP or
 * HTTPS before anything else. The file request then settles the destination, asks whether the
 * project may be written to, makes the folder and only then starts the transfer. Failures of the
 * in-memory download are turned into a readable text with host and duration.
 */
import { dirname } from 'node:path'
import { codeOf, ensureFolder, failed, messageOf } from '@/host/ground'
import { handleAnswering } from '@/host/handlers'
import { validatePath } from '@/host/paths'
import { getCurrentProjectPath, refusalToWrite, resolveAssetDest } from '@/host/projects'
import { downloadToBuffer, downloadToFile, MAX_STREAM_SIZE } from './download'

export { downloadToBuffer } from './download'
export { type Received, streamDownload } from './streamDownload'

const isWebAddress = (url: unknown): url is string => typeof url === 'string' && /^https?:\/\//.test(url)
const NOT_WEB = 'Only HTTP/HTTPS URLs are allowed'

export function registerDownloadHandlers() {
  handleAnswering('download:url', async (_, url, options) => {
    if (!isWebAddress(url)) return failed(NOT_WEB)
    const started = performance.now()
    try {
      const { buffer, contentType } = await downloadToBuffer(url, {
        acceptsPages: options?.acceptsPages === true,
        isFound: options?.isFound === true,
      })
      return { success: true as const, data: buffer, size: buffer.length, contentType }
    } catch (error) {
      const seconds = ((performance.now() - started) / 1000).toFixed(1)
      // Of the address just the host is added, so its path and query stay out of this part of the
      // text.
      const text = `${reasonOf(error)} (${URL.canParse(url) ? new URL(url).host : ''}, ${seconds} s)`
      console.error('[download:url]', text)
      return failed(text)
    }
  })

  handleAnswering('download:urlToFile', async (_, url, destPath, projectPath, size = 0) => {
    if (!isWebAddress(url)) return failed(NOT_WEB)
    if (typeof destPath !== 'string' || !destPath.trim()) return failed('destPath required')
    const dest = resolveAssetDest(destPath, projectPath, getCurrentProjectPath())
    if (dest.error !== undefined) {
      if (dest.outside) console.error('[download:urlToFile] Refused destination:', dest.outside)
      return failed(dest.error)
    }
    if (projectPath?.trim()) await validatePath(dest.target)
    const refusal = await refusalToWrite(projectPath?.trim() ? projectPath : getCurrentProjectPath()!)
    if (refusal) return refusal
    await ensureFolder(dirname(dest.target))
    // A caller that announces a bigger file raises the ceiling, never lowers it: an announced 3 GB
    // gives 3 GB, an announced 5 MB still gives MAX_STREAM_SIZE, which is 2 GB.
    const maxBytes = Math.max(MAX_STREAM_SIZE, size)
    return { success: true as const, ...(await downloadToFile(url, dest.target, { maxBytes })) }
  })
}

/** A connection that failed for every address of a host says so only in its inner failures. */
function reasonOf(error: unknown): string {
  // The first text that isn't empty wins: the message, then the code, then the inner failures
  // joined by commas.
  const inner = error instanceof AggregateError ? error.errors : []
  return (
    (error instanceof Error && error.message) ||
    codeOf(error) ||
    inner.map((one) => codeOf(one) ?? messageOf(one)).join(', ') ||
    String(error)
  )
}
