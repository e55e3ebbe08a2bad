import { craftQuestionBroker, runRegistry } from '@/making/runs'
import { App } from './App'

declare global {
  /** For runs that tests make up. */
  var runs: typeof runRegistry | undefined
}

Object.assign(globalThis, { runs: runRegistry, questions: craftQuestionBroker })

/** The whole application, with its background runs at hand. */
export default App
