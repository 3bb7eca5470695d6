// The characters that Zano's wallet program accepts in the password of a new wallet; a restored one may have any.
export const NEW_PASSWORD = /^[A-Za-z0-9~!?#$%^&*_+|{}[\]()<>:;\-=/.@"',]*$/;
export const NEW_PASSWORD_RULE =
  "The password of a new Zano wallet can hold only unaccented letters, digits and these signs: ~!?@#$%^&*_+|{}[]()<>:;\"'-=/.,";
