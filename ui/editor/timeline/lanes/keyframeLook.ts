const LABELS: Record<string, string> = {
  opacity: 'Deckkraft',
  scale: 'Skalierung',
  scaleX: 'Breite',
  scaleY: 'Höhe',
  rotation: 'Rotation',
  posX: 'Position X',
  posY: 'Position Y',
  anchorX: 'Anker X',
  anchorY: 'Anker Y',
  volume: 'Lautstärke',
  pan: 'Balance',
  speed: 'Tempo',
}

export const keyframeLabel = (property: string) => LABELS[property] ?? property
