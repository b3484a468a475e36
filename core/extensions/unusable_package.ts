/** It is a real package, but can't run here. */
export class UnusablePackageError extends Error {}
