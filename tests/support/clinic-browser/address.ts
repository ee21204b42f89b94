/** The database belongs to the address: at another port the clinic would be empty. */
export const APPLICATION_PORT = 4183;
export const APPLICATION = `http://localhost:${APPLICATION_PORT}`;
