// Loading what they test takes most files of tests longer than testing it.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/** What a file puts in place of modules, globals or the open project would meet the files after it. */
const LEAVES_TRACES =
  /vi\.(mock|doMock|hoisted|resetModules|stubGlobal|stubEnv)|globalThis|desktopApi|currentProject|provideWorld|process\.env/

/** Set-ups that several files of a folder have in common stand in its `testing.ts`, and leave traces as their own do. */
function leavesTraces(path) {
  const text = readFileSync(path, 'utf8')
  const common = text.includes("from './testing'") && join(dirname(path), 'testing.ts')
  return LEAVES_TRACES.test(text) || (common && existsSync(common) && leavesTraces(common))
}

/** The files of tests below a folder that can share with each other what they have loaded. */
export const sharingTests = (root, folder) =>
  readdirSync(join(root, folder), { recursive: true })
    .map((name) => `${folder}/${name.replaceAll('\\', '/')}`)
    .filter((file) => /\.test\.tsx?$/.test(file) && !leavesTraces(join(root, file)))
    .sort()
