import { constants } from 'node:fs'
import fs from 'node:fs/promises'

const noFile = (path: string) => new Error(`„${path}“ ist keine Datei.`)

/** Fails for what is no file. A pipe in the place of one never answers, and four of them stop everything else. */
export async function expectFile(path: string): Promise<void> {
  if (!(await fs.stat(path)).isFile()) throw noFile(path)
}

/**
 * Everything in a project's folder is read through this: what lies there may come from strangers. Opened this way, a
 * pipe answers at once.
 */
export async function openFile(path: string): Promise<fs.FileHandle> {
  const file = await fs.open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0))
  if ((await file.stat()).isFile()) return file
  await file.close()
  throw noFile(path)
}

export async function readWholeFile(path: string): Promise<Buffer> {
  const file = await openFile(path)
  return file.readFile().finally(() => file.close())
}

/** As text, without the mark that other programs put in front of theirs. */
export async function readTextFile(path: string): Promise<string> {
  const text = (await readWholeFile(path)).toString('utf8')
  return text.startsWith('\uFEFF') ? text.slice(1) : text
}

export const asideName = (path: string) => `${path}.damaged-${Date.now()}`

/** Moves what can't be used out of the way; whoever has to rescue something later finds it beside the new one. */
export async function setAside(path: string): Promise<string> {
  const aside = asideName(path)
  await fs.rename(path, aside)
  return aside
}
