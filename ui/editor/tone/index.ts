export { ToneGeneratorDialog } from './ToneGeneratorDialog'
