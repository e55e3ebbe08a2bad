import { startGeneration } from './server'

/** The server as the process that a supervisor starts, with the options that the real one takes. */
const option = (name: string) => process.argv[process.argv.indexOf(name) + 1]

const { url } = await startGeneration({
  folder: process.cwd(),
  port: Number(option('--port')),
  die: () => process.exit(137),
})
console.log(`Starting server\n\nTo see the GUI go to: ${url}`)
