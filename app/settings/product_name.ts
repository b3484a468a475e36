/** The same in every language. */
export const productName = 'Vexlan Browser'
