import { spawn } from 'node:child_process'

const OPENERS: Partial<Record<NodeJS.Platform, [string, ...string[]]>> = {
  darwin: ['open'],
  // Unlike "start", it takes the address as it is and no shell reads it.
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
}

const REASONS: Record<number, string> = {
  2: 'Die Datei wurde nicht gefunden.',
  3: 'Es gibt kein Programm, das das öffnet.',
  4: 'Kein Programm konnte das öffnen.',
}

/** Opens a file or web address with the program that the system has for it; answers why it did not, or ''. */
export function openOutside(target: string): Promise<string> {
  const [program, ...args] = OPENERS[process.platform] ?? ['xdg-open']
  return new Promise((done) => {
    const child = spawn(program, [...args, target], { stdio: 'ignore', detached: true })
    child.once('error', () => done(`Das Programm „${program}“ fehlt.`))
    child.once('exit', (code) => done(code ? (REASONS[code] ?? `${program}: ${code}`) : ''))
    // Some openers stay as long as the program that they started.
    setTimeout(() => done(''), 3000).unref()
    child.unref()
  })
}
