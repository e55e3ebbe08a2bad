export { createLogFile, type LogFile } from './logFile'
