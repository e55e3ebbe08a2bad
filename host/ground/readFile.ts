import fs from 'node:fs/promises'

/** Fails for what is no file. A pipe in the place of one never answers, and four of them stop everything else. */
export async function expectFile(path: string): Promise<void> {
  if (!(await fs.stat(path)).isFile()) throw new Error(`„${path}“ ist keine Datei.`)
}

export async function readWholeFile(path: string): Promise<Buffer> {
  await expectFile(path)
  return fs.readFile(path)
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
