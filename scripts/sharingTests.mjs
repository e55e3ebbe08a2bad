// Loading what they test takes most files of tests longer than testing it.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

/** What a file puts in place of modules, globals or the open project would meet the files after it. */
const LEAVES_TRACES =
  /vi\.(mock|doMock|hoisted|resetModules|stubGlobal|stubEnv)|globalThis|desktopApi|currentProject|provideWorld|process\.env/

/** The files of tests below a folder that can share with each other what they have loaded. */
export const sharingTests = (root, folder) =>
  readdirSync(join(root, folder), { recursive: true })
    .map((name) => `${folder}/${name.replaceAll('\\', '/')}`)
    .filter(
      (file) => /\.test\.tsx?$/.test(file) && !LEAVES_TRACES.test(readFileSync(join(root, file), 'utf8')),
    )
    .sort()
