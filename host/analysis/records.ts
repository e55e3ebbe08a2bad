import { stat, writeFile } from 'node:fs/promises'
import { basename, join, resolve } from 'node:path'
import { pathExists, readWholeFile, replaceFile } from '@/host/ground'

export const MAX_RECORD_BYTES = 192 * 1024 * 1024
const ALLOWED_ARTIFACTS = ['vdm2-report.md', 'transcript.srt', 'transcript.vtt']

/** The record's bytes: the page parses them itself, so that a large one is read only once. */
export async function readRecord(jsonPath?: string): Promise<Uint8Array> {
  if (!jsonPath) throw new Error('vdm2:read-record requires a jsonPath')
  const path = resolve(jsonPath)
  if (basename(path) !== 'vdm2.json') throw new Error('vdm2:read-record only reads vdm2.json records')
  const { size } = await stat(path)
  if (size > MAX_RECORD_BYTES) {
    const [megabytes, limit] = [(size / 1e6).toFixed(0), MAX_RECORD_BYTES / 1e6]
    throw new Error(`Record is ${megabytes} MB, over the ${limit} MB limit for loading into the UI.`)
  }
  return readWholeFile(path)
}

/** Only the files that belong to a record, and only beside one: this is no general writer. */
export async function writeArtifact(outDir?: string, name?: string, content?: string) {
  if (!outDir || !name) throw new Error('vdm2:write-artifact requires outDir and name')
  if (!ALLOWED_ARTIFACTS.includes(name))
    throw new Error(`"${name}" is not a VDM2 artifact. Allowed: ${ALLOWED_ARTIFACTS.join(', ')}`)
  const folder = resolve(outDir)
  if (!(await pathExists(join(folder, 'vdm2.json'))))
    throw new Error(
      `Refusing to write into "${folder}": it is not a VDM2 output directory (no vdm2.json). Run an analysis first.`,
    )
  const text = Buffer.from(String(content ?? ''))
  const path = join(folder, name)
  await replaceFile(path, (part) => writeFile(part, text))
  return { path, bytes: text.length }
}
