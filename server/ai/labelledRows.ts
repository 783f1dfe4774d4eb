/** A name with whatever marks a model puts around it: "**释义**：", "2. Meaning (释义) -", "【词性】", "| POS |". */
const LABELLED_ROW =
  /^[^\p{L}]*([\p{L} ]*\p{L})(?:\s*[(（][^)）]*[)）])?(?:[^\p{L}\p{N}:：]*|[^\p{L}\p{N}]*?(?:[\]】][:：]?|[:：|>–—-])[\s*]*(.*))$/u
/** The end of a table's cell or of an element. */
const ROW_END = /\s*(?:\||<\/\w+>)\s*$/

export interface LabelledRow<Label> {
  label: Label
  value: string
}

/** Makes a reader of the rows that begin with a label or with another name of it. */
export function createLabelReader<Label extends string>(
  otherNames: Record<Label, string[]>,
): (row: string) => LabelledRow<Label> | undefined {
  const labels = new Map<string, Label>()
  for (const label of Object.keys(otherNames) as Label[]) {
    for (const name of [label, ...otherNames[label]]) labels.set(name.toLowerCase(), label)
  }
  return (row) => {
    const [, name = '', value = ''] = LABELLED_ROW.exec(row) ?? []
    const label = labels.get(name.toLowerCase())
    return label && { label, value: value.replace(ROW_END, '') }
  }
}
