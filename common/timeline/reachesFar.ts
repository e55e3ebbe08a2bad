import { type ClipFieldName, clipFieldsWhere } from '@/common/project'

const NAMING: readonly ClipFieldName[] = clipFieldsWhere('names', 'clips')
/** Fields that let a picture hang on another clip. */
const LEADERS = clipFieldsWhere('changes', 'picture', 'both').filter((name) => NAMING.includes(name))

const REACHES_FAR = new RegExp(
  `"(${[...LEADERS, 'contentExpression'].join('|')})":\\[?"|"expressions":\\{"|"effectId":"audio(Waveform|Spectrum)"`,
)

/** Whether clips, written as JSON, look as they do because of others, wherever these lie, or of the sound. */
export const reachesFar = (clips: string): boolean => REACHES_FAR.test(clips)
