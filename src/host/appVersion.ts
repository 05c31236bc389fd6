/** Name and build of this version, as package.json has it; a test compares the two. */
export const appVersion = '1.5.4+66';
