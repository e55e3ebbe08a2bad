import { createRunRegistry } from './registry'

/** The application has one. Who does the runs of a kind registers with it. */
export const runRegistry = createRunRegistry()
