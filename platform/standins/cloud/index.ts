export { fileBytes, typeOf } from './files'
export { type CloudRequest, createCloud, type FileName, type Refusal } from './routes'
export { startCloud } from './server'
