export { changeJsonFile, jsonText, readJsonFile, withFileAlone, writeJsonFile } from './jsonFile'
export { createKeyedQueue, type KeyedQueue } from './keyedQueue'
export { isEqualOrUnder, isPlainFileName, pathExists } from './paths'
export { removeLeftoverWrites, type SafeWriteOptions, writeFileWithRetry } from './safeWrite'
