export { type GeneratedTone, ToneGeneratorDialog } from './ToneGeneratorDialog'
