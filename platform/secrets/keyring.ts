import { spawn } from 'node:child_process'

/** Keeps one short text for the user of this desktop. */
export interface Keyring {
  /** Null only where there is none; fails while it can't be read, so that nobody writes over it. */
  read(): Promise<string | null>
  write(text: string): Promise<void>
}

const PATIENCE_MS = 3000

/** Fails when the program is missing, does not answer or refuses, then with its code. Secrets go through its input. */
const run = (program: string, args: string[], input = ''): Promise<string> =>
  new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: ['pipe', 'pipe', 'ignore'], timeout: PATIENCE_MS })
    let output = ''
    child.stdout.setEncoding('utf8').on('data', (piece) => {
      output += piece
    })
    child.on('error', reject)
    child.on('close', (code) =>
      code === 0 ? resolve(output) : reject(Object.assign(new Error(`${program}: ${code}`), { code })),
    )
    child.stdin.on('error', () => {})
    child.stdin.end(input)
  })

const NAME = 'zerquill'
/** What the program of the other system ends with when there is no such secret. */
const NONE_THERE = 44

const keyrings: Partial<Record<NodeJS.Platform, Keyring>> = {
  linux: {
    async read() {
      // To a look-up a locked secret and none at all are the same; the search names locked ones too.
      const found = await run('secret-tool', ['search', 'application', NAME])
      return found.trim() ? (await run('secret-tool', ['lookup', 'application', NAME])).trim() : null
    },
    write: async (text) => {
      await run('secret-tool', ['store', '--label=Zerquill', 'application', NAME], text)
    },
  },
  darwin: {
    read: () =>
      run('security', ['find-generic-password', '-s', NAME, '-w']).then(
        (text) => text.trim(),
        (error) => {
          if (error.code === NONE_THERE) return null
          throw error
        },
      ),
    // Given as a command on the input: arguments can be read by every user of the machine.
    write: async (text) => {
      await run('security', ['-i'], `add-generic-password -U -a ${NAME} -s ${NAME} -w ${text}\n`)
    },
  },
}

export const systemKeyring = (): Keyring | null => keyrings[process.platform] ?? null
