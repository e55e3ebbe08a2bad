import { spawn } from 'node:child_process'

/** Keeps one short text for the user of this desktop. */
export interface Keyring {
  read(): Promise<string | null>
  write(text: string): Promise<void>
}

const PATIENCE_MS = 3000

/** Fails when the program is missing, refuses or does not answer; secrets go through its input only. */
function run(program: string, args: string[], input = ''): Promise<string> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: ['pipe', 'pipe', 'ignore'], timeout: PATIENCE_MS })
    let output = ''
    child.stdout.setEncoding('utf8').on('data', (piece) => {
      output += piece
    })
    child.on('error', reject)
    child.on('close', (code) => (code === 0 ? resolve(output) : reject(new Error(`${program}: ${code}`))))
    child.stdin.on('error', () => {})
    child.stdin.end(input)
  })
}

const NAME = 'zerquill'

const keyrings: Partial<Record<NodeJS.Platform, Keyring>> = {
  linux: {
    read: async () => (await run('secret-tool', ['lookup', 'application', NAME])).trim() || null,
    write: async (text) => {
      await run('secret-tool', ['store', '--label=Zerquill', 'application', NAME], text)
    },
  },
  darwin: {
    read: async () => (await run('security', ['find-generic-password', '-s', NAME, '-w'])).trim() || null,
    // Given as a command on the input: arguments can be read by every user of the machine.
    write: async (text) => {
      await run('security', ['-i'], `add-generic-password -U -a ${NAME} -s ${NAME} -w ${text}\n`)
    },
  },
}

export const systemKeyring = (): Keyring | null => keyrings[process.platform] ?? null
