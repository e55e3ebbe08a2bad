import { appendFile } from 'node:fs/promises'
import { join } from 'node:path'
import { systemFolder } from '@/host/paths'

/** Keeps what an export did, so that a slow or failed one can be understood afterwards. */
export function jobLog(jobId: string) {
  const path = join(systemFolder('userData'), 'export-render.log')
  let last: Promise<unknown> = Promise.resolve()
  return (message: string) => {
    const line = `[export:wysiwyg ${jobId}] ${message}`
    console.log(line)
    last = last.then(() => appendFile(path, `${new Date().toISOString()} ${line}\n`)).catch(() => {})
  }
}
