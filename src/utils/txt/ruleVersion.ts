/**
 * The rules by which a text file is decoded and cut into chapters and paragraphs. A place in a book
 * counts what they made, so a book keeps the rules that it was imported with.
 */
export type TxtRuleVersion = 'txt-rules-1' | 'txt-rules-2' | 'txt-rules-3'

export const FIRST_TXT_RULES: TxtRuleVersion = 'txt-rules-1'
export const TXT_RULE_VERSION: TxtRuleVersion = 'txt-rules-3'
