/**
 * The core describes its build in lines: these two around its fields, `name: value`, and then its packages,
 * `- name | version`.
 */
export const buildInfoHeader = 'Vexlan core build'
export const buildInfoPackages = 'Packages:'
