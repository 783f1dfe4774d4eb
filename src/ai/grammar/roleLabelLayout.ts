/** A label, and where the first line of its span begins; in pixels of the sentence's box. */
interface MeasuredLabel {
  key: string
  left: number
  lineTop: number
  width: number
}

interface LabelPlace {
  key: string
  left: number
  top: number
}

const LABEL_MIN_GAP_PX = 6
const LABEL_LINE_HEIGHT_PX = 13.5

/** Stands each label above its span, pushed aside by its neighbours and kept inside the box. */
export function layOutRoleLabels(labels: MeasuredLabel[], boxWidth: number): LabelPlace[] {
  const lines = new Map<number, MeasuredLabel[]>()
  for (const label of labels) {
    const top = Math.round(label.lineTop)
    lines.set(top, [...(lines.get(top) ?? []), label])
  }
  return [...lines].flatMap(([lineTop, line]) => {
    let right = -LABEL_MIN_GAP_PX
    const places = line
      .sort((a, b) => a.left - b.left)
      .map(({ key, left: wanted, width }) => {
        const left = Math.max(wanted, right + LABEL_MIN_GAP_PX)
        right = left + width
        return { key, left }
      })
    const overflow = Math.max(0, right - boxWidth)
    const top = lineTop - LABEL_LINE_HEIGHT_PX - 1
    return places.map(({ key, left }) => ({ key, left: Math.max(0, left - overflow), top }))
  })
}
