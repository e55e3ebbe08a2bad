export { FILE_FORMATS, onlyFiles } from './onlyFiles'
export { endingWith } from './owner'
export { failureOf, hasLostEnd, KILLED, type RunOptions, type RunResult, runProgram } from './run'
export { killRunningPrograms, spawnTied, startFailure } from './tied'
