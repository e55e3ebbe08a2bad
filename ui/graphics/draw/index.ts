export { preloadGraphicImages } from './layer'
export { loadFontSet } from './view/fonts'
export { GraphicCompView, type GraphicHandle } from './view/GraphicCompView'
export { drawGraphicPicture } from './view/picture'
