/**
 * What people read for a code of the backend. The key makes the code: "serverError.crmTagTooLong" is the text of
 * CRM_TAG_TOO_LONG. The backend sends what a placeholder stands for.
 */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * SERVER_ERROR_KEYS is built from these keys, so a new entry needs no other registration, and
 * renaming a key changes the code it answers to. codeOfKey cuts off as many characters as
 * "serverError." has without checking them, then puts an underscore before each capital:
 * taskNotFound becomes task_Not_Found and then TASK_NOT_FOUND. A key without that prefix would
 * give a wrong code. English comes first, Spanish second, and both must use the same placeholder
 * names. {max} is filled only when the payload's params hold a string or number under that name;
 * otherwise it stays visible.
 */
export const serverErrorTexts = {
  'serverError.feedbackDailyLimit': [
    'You have sent as much feedback as one day allows. You can send more tomorrow.',
    'Ya has enviado todos los comentarios que admite un día. Mañana podrás enviar más.',
  ],
  'serverError.feedbackRequestConflict': [
    'This feedback was already sent with different content. Send it as a new one.',
    'Estos comentarios ya se enviaron con otro contenido. Envíalos como nuevos.',
  ],
  'serverError.feedbackTextLength': [
    'The feedback text is too short or too long.',
    'El texto de los comentarios es demasiado corto o demasiado largo.',
  ],
  'serverError.feedbackContextInvalid': [
    'The details that go with the feedback could not be read.',
    'No se pudieron leer los detalles que acompañan a los comentarios.',
  ],
  'serverError.feedbackLogConsent': [
    'The log is attached only when you agree to it.',
    'El registro solo se adjunta si das tu permiso.',
  ],
  'serverError.feedbackLogAttachFailed': [
    'The log could not be attached to the feedback.',
    'No se pudo adjuntar el registro a los comentarios.',
  ],
  'serverError.feedbackImageGone': [
    'One of the images is no longer there. Add it again.',
    'Una de las imágenes ya no está. Añádela de nuevo.',
  ],
  'serverError.feedbackLogPending': [
    'The log is still being sent. Try again in a moment.',
    'El registro aún se está enviando. Inténtalo de nuevo en un momento.',
  ],
  'serverError.feedbackImagesNeedVerifiedEmail': [
    'Confirm your e-mail address to send images.',
    'Confirma tu dirección de correo para enviar imágenes.',
  ],
  'serverError.feedbackImagesTooFast': [
    'That was many images at once. Wait a moment and try again.',
    'Han sido muchas imágenes a la vez. Espera un momento e inténtalo de nuevo.',
  ],
  'serverError.feedbackImagesDailyLimit': [
    'You have sent as many images as one day allows. You can send more tomorrow.',
    'Ya has enviado todas las imágenes que admite un día. Mañana podrás enviar más.',
  ],
  'serverError.feedbackImageBytesDailyLimit': [
    'The images you sent today take up all the space of one day. You can send more tomorrow.',
    'Las imágenes que has enviado hoy ya ocupan lo que admite un día. Mañana podrás enviar más.',
  ],
  'serverError.feedbackLogSize': ['The log is too large to be sent.', 'El registro es demasiado grande para enviarlo.'],
  'serverError.feedbackImageTooLarge': ['The image is too large.', 'La imagen es demasiado grande.'],
  'serverError.feedbackImageEdge': ['The image is too wide or too tall.', 'La imagen es demasiado ancha o alta.'],

  'serverError.crmRevenueNotFinite': ['The revenue must be a number.', 'Los ingresos deben ser un número.'],
  'serverError.crmFlowNameRequired': ['Give the flow a name.', 'Ponle un nombre al flujo.'],
  'serverError.crmFlowNameTooLong': ['The name of the flow is too long.', 'El nombre del flujo es demasiado largo.'],
  'serverError.crmCardNameRequired': ['Give the card a name.', 'Ponle un nombre a la tarjeta.'],
  'serverError.crmCardNameTooLong': [
    'The name of the card is too long.',
    'El nombre de la tarjeta es demasiado largo.',
  ],
  'serverError.crmCardTagsLimit': ['The card has too many tags.', 'La tarjeta tiene demasiadas etiquetas.'],
  'serverError.crmTagTooLong': [
    'A tag can have at most {max} characters.',
    'Una etiqueta puede tener como máximo {max} caracteres.',
  ],
  'serverError.crmCardFieldsLimit': ['The card has too many fields.', 'La tarjeta tiene demasiados campos.'],
  'serverError.crmFlowFieldsLimit': ['The flow has too many fields.', 'El flujo tiene demasiados campos.'],
  'serverError.crmFieldKeyEmpty': ['A field has no internal name.', 'Hay un campo sin nombre interno.'],
  'serverError.crmFieldKeyTooLong': [
    'The internal name of a field is too long.',
    'El nombre interno de un campo es demasiado largo.',
  ],
  'serverError.crmFieldDuplicate': [
    'Two fields have the same internal name.',
    'Hay dos campos con el mismo nombre interno.',
  ],
  'serverError.crmFieldValueTooLong': ['The value of a field is too long.', 'El valor de un campo es demasiado largo.'],
  'serverError.crmFieldTitleRequired': ['Give the field a title.', 'Ponle un título al campo.'],
  'serverError.crmFieldTitleTooLong': [
    'The title of the field is too long.',
    'El título del campo es demasiado largo.',
  ],
  'serverError.crmFieldTypeUnsupported': [
    'This type of field is not available here.',
    'Este tipo de campo no está disponible aquí.',
  ],
  'serverError.crmFieldOrderInvalid': [
    'The order of the fields could not be saved. Open the flow again and arrange them once more.',
    'No se pudo guardar el orden de los campos. Abre el flujo otra vez y vuelve a ordenarlos.',
  ],
  'serverError.crmFieldOptionsLimit': ['The field has too many options.', 'El campo tiene demasiadas opciones.'],
  'serverError.crmFieldOptionEmpty': ['An option of the field is empty.', 'Una opción del campo está vacía.'],
  'serverError.crmFieldOptionTooLong': [
    'An option of the field is too long.',
    'Una opción del campo es demasiado larga.',
  ],
  'serverError.crmFieldOptionDuplicate': [
    'The field has the same option twice.',
    'El campo tiene la misma opción dos veces.',
  ],
  'serverError.crmProgressRange': [
    'This progress is too low or too high.',
    'Este progreso es demasiado bajo o demasiado alto.',
  ],
  'serverError.crmRulesSameNextStep': [
    'Two rules lead to the same next step.',
    'Dos reglas llevan al mismo paso siguiente.',
  ],
  'serverError.crmAutomationActionRetired': [
    'This automation uses an action that no longer exists. Choose another one.',
    'Esta automatización usa una acción que ya no existe. Elige otra.',
  ],
  'serverError.crmStagesLimit': ['The flow has too many stages.', 'El flujo tiene demasiadas etapas.'],
  'serverError.crmAutomationRunMissing': [
    'This run of the automation no longer exists.',
    'Esta ejecución de la automatización ya no existe.',
  ],
  'serverError.crmAutomationRetryInactive': [
    'The automation is switched off, so it can’t be run again.',
    'La automatización está desactivada, así que no se puede repetir.',
  ],
  'serverError.crmAutomationRetryPaused': [
    'The automation is paused, so it can’t be run again.',
    'La automatización está en pausa, así que no se puede repetir.',
  ],
  'serverError.crmAutomationScheduleChanged': [
    'The times of this automation have changed. Look at them and try again.',
    'El horario de esta automatización ha cambiado. Revísalo e inténtalo de nuevo.',
  ],
  'serverError.crmTimezoneInvalid': ['This time zone is not known.', 'Esta zona horaria no se reconoce.'],
  'serverError.crmFlowInTrash': ['The flow is in the trash.', 'El flujo está en la papelera.'],
  'serverError.crmAutomationProposalStale': [
    'The flow has changed since this automation was proposed. Ask for a new proposal.',
    'El flujo ha cambiado desde que se propuso esta automatización. Pide otra propuesta.',
  ],
  'serverError.crmAutomationProposalChanged': [
    'This proposal has changed. Review it again before you accept it.',
    'Esta propuesta ha cambiado. Revísala otra vez antes de aceptarla.',
  ],
  'serverError.crmAutomationNeedsSetup': [
    'Finish setting up the automation first.',
    'Primero termina de configurar la automatización.',
  ],
  'serverError.crmTargetStageMissing': [
    'The stage that the card should move to no longer exists.',
    'La etapa a la que debía pasar la tarjeta ya no existe.',
  ],
  'serverError.crmReviewedStageMissing': [
    'The stage that you reviewed no longer exists.',
    'La etapa que revisaste ya no existe.',
  ],
  'serverError.crmTargetFlowNoStage': [
    'The other flow has no stage to receive the card.',
    'El otro flujo no tiene ninguna etapa que reciba la tarjeta.',
  ],
  'serverError.crmImportBatchSize': [
    'These are too many cards for one import.',
    'Son demasiadas tarjetas para una sola importación.',
  ],
  'serverError.crmCardPositionInvalid': [
    'The card can’t be put in this place.',
    'La tarjeta no se puede poner en este lugar.',
  ],
  'serverError.crmNextStepInvalid': ['This next step is not possible.', 'Este paso siguiente no es posible.'],
  'serverError.crmCardNeedsFlow': ['A card needs a flow.', 'Una tarjeta necesita un flujo.'],

  'serverError.taskNotCompletable': ['This task can’t be completed.', 'Esta tarea no se puede completar.'],
  'serverError.taskTimerNotLive': [
    'The timer of this task is not running.',
    'El temporizador de esta tarea no está en marcha.',
  ],
  'serverError.taskMoveFromFlow': [
    'This task belongs to a card. Move it from its flow.',
    'Esta tarea pertenece a una tarjeta. Muévela desde su flujo.',
  ],
  'serverError.taskNotFound': ['This task no longer exists.', 'Esta tarea ya no existe.'],
  'serverError.entityNotFound': ['This item no longer exists.', 'Este elemento ya no existe.'],
  'serverError.notInTrash': ['This item is not in the trash.', 'Este elemento no está en la papelera.'],
  'serverError.taskArchived': ['The task is archived.', 'La tarea está archivada.'],
  'serverError.taskCompleted': ['The task is already completed.', 'La tarea ya está completada.'],
  'serverError.widgetTaskLimit': ['The widget has no room for more tasks.', 'En el widget no caben más tareas.'],

  'serverError.propertyFieldChanged': [
    'This property was changed elsewhere. Look at it and try again.',
    'Esta propiedad se cambió en otro lugar. Revísala e inténtalo de nuevo.',
  ],
  'serverError.propertyTemplateChanged': [
    'This template was changed elsewhere. Look at it and try again.',
    'Esta plantilla se cambió en otro lugar. Revísala e inténtalo de nuevo.',
  ],
  'serverError.propertyLayoutInvalid': [
    'This arrangement of the properties could not be saved.',
    'No se pudo guardar esta disposición de las propiedades.',
  ],
  'serverError.propertyFieldInTrash': ['This property is in the trash.', 'Esta propiedad está en la papelera.'],
  'serverError.propertyKeyTaken': ['Another property already has this name.', 'Otra propiedad ya tiene este nombre.'],
  'serverError.propertyFieldUnavailable': [
    'This property is not available here.',
    'Esta propiedad no está disponible aquí.',
  ],
  'serverError.propertyTagsUnknown': ['Some of these tags don’t exist.', 'Algunas de estas etiquetas no existen.'],
  'serverError.propertyTagUnavailable': ['This tag is not available here.', 'Esta etiqueta no está disponible aquí.'],
  'serverError.propertyViewsLimit': ['There are too many views.', 'Hay demasiadas vistas.'],
  'serverError.propertyViewUnavailable': ['This view is no longer available.', 'Esta vista ya no está disponible.'],

  'serverError.automationProjectUnsupported': [
    'Automations don’t work in this project.',
    'Las automatizaciones no funcionan en este proyecto.',
  ],
  'serverError.automationNeedsSetup': [
    'Fill in everything that the automation needs.',
    'Completa todo lo que necesita la automatización.',
  ],
  'serverError.automationStageMissing': [
    'A stage of this automation no longer exists.',
    'Una etapa de esta automatización ya no existe.',
  ],
  'serverError.automationTriggerStage': [
    'Choose the stage that starts the automation.',
    'Elige la etapa que inicia la automatización.',
  ],
  'serverError.automationRelatedTitle': ['Give the related card a title.', 'Ponle un título a la tarjeta relacionada.'],
  'serverError.automationRepeatNextStep': [
    'The automation would repeat its own next step without end.',
    'La automatización repetiría sin fin su propio paso siguiente.',
  ],
  'serverError.automationTaskTitle': ['Give the task a title.', 'Ponle un título a la tarea.'],
  'serverError.automationDueDaysRange': [
    'The number of days until the due date is too low or too high.',
    'El número de días hasta el vencimiento es demasiado bajo o demasiado alto.',
  ],
  'serverError.automationRepeatDays': [
    'Choose the days on which the automation repeats.',
    'Elige los días en que se repite la automatización.',
  ],
  'serverError.automationNumericField': [
    'The automation needs a field that holds a number.',
    'La automatización necesita un campo que contenga un número.',
  ],
  'serverError.automationDateField': [
    'The automation needs a field that holds a date.',
    'La automatización necesita un campo que contenga una fecha.',
  ],
  'serverError.automationDuration': [
    'This duration is not possible for an automation.',
    'Esta duración no es posible en una automatización.',
  ],
  'serverError.automationBlockedStage': [
    'This stage can’t be used in an automation.',
    'Esta etapa no se puede usar en una automatización.',
  ],
  'serverError.rowTooLarge': [
    'This is too large to be saved. Make it shorter or take out some images.',
    'Es demasiado grande para guardarlo. Acórtalo o quita alguna imagen.',
  ],
} as const satisfies TextTable;
