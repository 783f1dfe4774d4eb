/** A name with whatever marks a model puts around it, such as "**释义**：" or "2. Meaning (释义):". */
const LABELLED_ROW =
  /^[^\p{L}]*([\p{L} ]*\p{L})(?:\s*[(（][^)）]*[)）])?[^\p{L}:：]*(?:[:：][\s*]*(.*))?$/u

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
    return label && { label, value }
  }
}

export function isChinese(text: string): boolean {
  return /\p{Script=Han}/u.test(text)
}
