/*
 * Finds a Python that the engine can run on by running small programs in it and reading their exit
 * codes. `findInterpreter` goes through the candidates in order of preference and asks `lackOf`
 * about each until one lacks nothing. Speech is a separate question, since an interpreter without
 * it is still accepted.
 */
import { pythonIn } from '@/host/ground'
import { runProgram } from '@/host/ground/process'
import { loadConfig } from '@/host/paths'
import { venvDir } from './paths'

/**
 * The imports run before the version test: Python 3.8 with both modules exits with 9, but without
 * `cv2` it fails at the import and is reported as lacking that module.
 */
const CHECK = 'import sys, cv2, numpy; sys.exit(0 if sys.version_info >= (3, 9) else 9)'
const CHECK_WITHIN_MS = 60_000

export const managedVenvPython = () => pythonIn(venvDir())

/** Null when the engine can run on it; else what it lacks. */
export async function lackOf(interpreter: string): Promise<string | null> {
  const { code, stderr, spawnError, timedOutMs } = await runProgram(interpreter, ['-c', CHECK], {
    timeoutMs: CHECK_WITHIN_MS,
  })
  if (code === 0) return null
  if (code === 9) return 'Python 3.9 oder neuer ist nötig'
  if (timedOutMs) return 'keine Antwort'
  const module = /No module named '(\w+)'/.exec(stderr)?.[1]
  // A Python traceback ends with the actual error, so the last 200 characters are the ones worth
  // showing.
  return spawnError ?? (module ? `${module} fehlt` : stderr.trim().slice(-200) || 'es endet ohne Meldung')
}

/**
 * `find_spec` looks the package up without loading it. Python exits with 0 for False and 1 for
 * True, so 0 means it was found.
 */
const HEARS = 'import sys, importlib.util as found; sys.exit(found.find_spec("faster_whisper") is None)'

export const canHearSpeech = async (interpreter: string): Promise<boolean> =>
  (await runProgram(interpreter, ['-c', HEARS], { timeoutMs: CHECK_WITHIN_MS })).code === 0

/** On a Mac without developer tools the system's Python is a dialog that offers them. */
const isOnlyOffered = async (): Promise<boolean> =>
  process.platform === 'darwin' && (await runProgram('/usr/bin/xcode-select', ['-p'])).code !== 0

/** What the user chose, and then what systems bring along. */
async function interpreterCandidates(): Promise<string[]> {
  // The variable replaces the whole list: if its interpreter is unfit, `findInterpreter` returns
  // null and tries no other.
  if (process.env.ZQ_ANALYSIS_PYTHON) return [process.env.ZQ_ANALYSIS_PYTHON]
  const { analysisPython } = loadConfig()
  const chosen = typeof analysisPython === 'string' ? [analysisPython] : []
  if (await isOnlyOffered()) return [...chosen, '/opt/homebrew/bin/python3', '/usr/local/bin/python3']
  return [...chosen, ...(process.platform === 'win32' ? ['python'] : ['/usr/bin/python3', 'python3'])]
}

export async function findInterpreter(): Promise<string | null> {
  for (const candidate of await interpreterCandidates())
    if ((await lackOf(candidate)) === null) return candidate
  return null
}
